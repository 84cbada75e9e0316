// What alignments, surfaces, sections and labels ask the corridor module, which they do not know.
//
// The module registers its callbacks when it is loaded and holds the entries until it goes; an entry withdraws its
// callback. While nobody has registered, a hook answers false, a null id, nothing, or eInvalidInput.
#pragma once

#include "platform/common/guid.h"
#include "platform/common/status.h"
#include "platform/common/text.h"
#include "platform/framework/relations.h"
#include "platform/host/db/object_id.h"

#include <functional>
#include <list>
#include <map>
#include <memory>
#include <string>
#include <vector>

class CxRxClass;
class IRvcAttributeBin;
class RvcAttributeBucket;
class RvcDbSampleLine;
class RvcDbSampleLineGroup;
class RvcDbSurfaceTin;
struct CorridorSurfaceRevision;
struct RvcAttributeContext;
struct RvcSampledObjectInfo;

/// Withdraws its callback when it goes.
class HookEntry {
public:
    HookEntry() = default;
    explicit HookEntry(std::function<void()> withdraw) : withdraw_(std::move(withdraw)) {}
    HookEntry(HookEntry&& other) noexcept : withdraw_(std::exchange(other.withdraw_, nullptr)) {}
    HookEntry& operator=(HookEntry&& other) noexcept {
        std::swap(withdraw_, other.withdraw_);
        return *this;
    }
    ~HookEntry() {
        if (withdraw_) withdraw_();
    }

private:
    std::function<void()> withdraw_;
};

/// The callbacks of a hook, in the order of their registration.
template <class F> class HookCallbacks {
public:
    [[nodiscard]] HookEntry add(std::function<F> callback) {
        auto place = callbacks_->insert(callbacks_->end(), std::move(callback));
        return HookEntry([place, kept = std::weak_ptr(callbacks_)] {
            if (auto callbacks = kept.lock()) callbacks->erase(place);
        });
    }
    /// The callbacks as a copy, so that one of them may register and withdraw others.
    std::list<std::function<F>> all() const { return *callbacks_; }

private:
    std::shared_ptr<std::list<std::function<F>>> callbacks_ = std::make_shared<std::list<std::function<F>>>();
};

/// A hook that one callback answers: the latest that was set and is still there.
template <class F> class Hook;
template <class Result, class... Arguments> class Hook<Result(Arguments...)> {
public:
    [[nodiscard]] HookEntry set(std::function<Result(Arguments...)> callback) {
        return callbacks_.add(std::move(callback));
    }
    Result operator()(Arguments... arguments) const {
        if (auto all = callbacks_.all(); !all.empty()) return all.back()(std::forward<Arguments>(arguments)...);
        if constexpr (std::is_same_v<Result, Crvx::ErrorStatus>)
            return Crvx::eInvalidInput;
        else
            return Result();
    }

private:
    HookCallbacks<Result(Arguments...)> callbacks_;
};

/// A hook that calls all its callbacks, in the order of their registration; lists that they answer are joined.
template <class F> class HookList;
template <class Result, class... Arguments> class HookList<Result(Arguments...)> {
public:
    [[nodiscard]] HookEntry add(std::function<Result(Arguments...)> callback) {
        return callbacks_.add(std::move(callback));
    }
    Result operator()(Arguments... arguments) const {
        if constexpr (std::is_void_v<Result>) {
            for (const auto& callback : callbacks_.all())
                callback(arguments...);
        } else {
            Result joined;
            for (const auto& callback : callbacks_.all()) {
                Result answer = callback(arguments...);
                joined.insert(joined.end(), answer.begin(), answer.end());
            }
            return joined;
        }
    }

private:
    HookCallbacks<Result(Arguments...)> callbacks_;
};

/// Lines by shape number: the edges of its boundary, or its outline and then its holes.
using ShapeLines = std::map<int, std::vector<std::vector<CxGePoint2d>>>;

struct LandHooks {
    using Status = Crvx::ErrorStatus;

    // Sections of corridors: for a sample line that may lack some, for a new source of its group
    Hook<Status(RvcDbSampleLine&, RvcDbSampleLineGroup&, bool updateNow)> createSections;
    Hook<Status(RvcDbSampleLine&, RvcDbSampleLineGroup&, const RvcSampledObjectInfo&)> createSection;

    // Lists for the user
    Hook<Status(CxDbObjectIdArray&, CxDbDatabase*)> codeSetStyles;
    Hook<bool(CxDbObjectIdArray&, CxDbDatabase*, const RvcAttributeContext& filter)> corridors;
    /// Corridors of related drawings, and beside each the object that its drawing is attached by.
    Hook<bool(CxDbObjectIdArray& corridors, CxDbObjectIdArray& related, CxDbDatabase*,
              const RvcAttributeContext& filter)>
        relatedCorridors;
    /// Lists the names of a corridor's surfaces; the list is emptied first.
    Hook<void(CxDbObjectId corridor, std::vector<std::string>&)> corridorSurfaceNames;
    Hook<void(CxDbObjectId corridor, CxDbObjectIdArray&)> corridorSurfaceIds;

    // Labels: a new label style, the places and attributes that a kind of label can take
    HookList<void(CxDbObjectId style, uint32_t labelKind)> initLabelStyle;
    HookList<TesULongList(uint32_t labelKind)> labelAnchors;
    HookList<void(uint32_t labelKind, TesULongList&)> labelAttributes;

    // Quantities
    Hook<Status(CxDbObjectId section, std::string code, ShapeLines& boundaries, ShapeLines& outlines)> sectionShapes;
    Hook<Status(CxDbObjectId section, CxDbObjectId& source, std::vector<std::string>& codes)> sectionSource;
    Hook<Status(CxDbObjectId section, CxDbObjectId corridor)> isSectionOf;
    Hook<CxDbObjectId(CxDbDatabase*, bool create)> defaultShapeStyle;
    Hook<CxDbObjectId(CxDbDatabase*, std::string name, bool create)> shapeStyle;

    /// Lists the entities of the module that draw themselves into the profile views of an alignment.
    Hook<CxDbObjectIdArray(CxDbObjectId alignment)> drawnInProfileViews;

    /// Whether the surface is made from another object, perhaps by way of a corridor that is built from it.
    Hook<bool(CxDbObjectId surface, CxDbObjectId source)> isSurfaceMadeFrom;

    /// The class for a code: 0x40047600 is a corridor, 0x40047601 the section of one.
    Hook<CxRxClass*(uint32_t code)> classOf;

    // Intersections
    Hook<bool(CxDbObjectId intersection, CxDbObjectId corridor)> isIntersectionOfCorridor;
    Hook<bool(Guid baseline, Guid region, CxDbObjectId corridor)> isRegionUpdateOn;
    Hook<bool(CxDbObjectId from, CxDbObjectId to)> isDependencyCyclic;

    // Label groups of sections, by the name of their class
    std::map<std::string, Hook<std::shared_ptr<const RvcAttributeBucket>(CxDbObjectId& style, CxDbDatabase*)>>
        labelGroupSettings;
    std::map<std::string, Hook<CxDbObjectId(const IRvcAttributeBin* settings, CxDbObjectId style, CxDbObjectId section,
                                            CxDbObjectId view)>>
        createLabelGroup;
    Hook<CxDbObjectIdArray(CxDbObjectId labelled)> labelGroupsOf;
    HookList<void(std::vector<CxRxClass*>&)> labelGroupClasses;

    // Surfaces that are made from a corridor
    Hook<bool(RvcDbSurfaceTin&, CxDbObjectId corridor, Guid surface)> copyCorridorSurface;
    /// Brings up to date with which revision somebody has made the surface. While the corridor waits for its rebuild
    /// that stays, unless the surface has other codes or masks. After a rebuild that has failed it is that of the
    /// results which are there. False and unchanged: there is no such surface.
    Hook<bool(CxDbObjectId corridor, Guid surface, CorridorSurfaceRevision& made)> updateCorridorSurfaceRevision;
};
LandHooks& landHooks();
