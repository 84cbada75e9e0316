// What edits choose from a drawing.
#pragma once

#include "platform/alignments/alignment.h"
#include "platform/common/text.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/editing/region_settings.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/subassembly/subassembly.h"
#include "tests/days/drawing.h"
#include "tests/days/edits.h"

using Drawing = CxDbDatabase;

/// One of the objects of a class that are wanted, open for write; nothing when there is none.
template <class T> Opened<T> any(Drawing& drawing, Dice& dice, bool (*isWanted)(const T&) = nullptr) {
    CxDbObjectIdArray all = objectsOf<T>(&drawing);
    if (isWanted) std::erase_if(all, [&](CxDbObjectId id) { return !isWanted(*open<T>(id, Access::read)); });
    return all.empty() ? Opened<T>() : open<T>(dice.oneOf(all), Access::write);
}
inline bool isRoad(const RvcDbAlignment& alignment) { return !alignment.offsetData() && !alignment.curbReturnData(); }
inline bool isEdge(const RvcDbAlignment& alignment) { return alignment.offsetData().has_value(); }
inline bool isGround(const RvcDbSurfaceTin& surface) { return !surface.isCorridorSurface(); }

/// The place beside the drawing's road that a point has beside one to the east.
inline CxGePoint3d onSite(const CxGePoint3d& point) { return site.placement() * point; }
/// A strip across the road.
inline CxGePoint3dArray acrossRoad(double from, double to, double width) {
    return {onSite({from, -width, 0}), onSite({to, -width, 0}), onSite({to, width, 0}), onSite({from, width, 0})};
}

template <class... Values> std::string say(const char* pattern, const Values&... values) {
    return formatText(pattern, values...);
}

/// A value of a drawing as it stands in the same one after that was saved and opened: with other ids.
template <class Value> Value valueIn(Drawing& drawing, Value value) {
    const FieldList::Visitor find = [&](CxDbObjectId& id, bool) { id = drawing.getCxDbObjectId(id.handle()); };
    FieldList ids(find);
    if constexpr (std::is_same_v<Value, CxDbObjectId>)
        ids.hardPointer(value);
    else if constexpr (requires { value.fields(ids); } || !std::is_trivially_copyable_v<Value>)
        ids.value(value);
    return value;
}
/// Opens an object later, to set something again.
template <class T> std::function<void(Drawing&)> later(const T& object, std::function<void(Drawing&, T&)> work) {
    return [handle = object.objectId().handle(), work = std::move(work)](Drawing& drawing) {
        if (const auto now = open<T>(drawing.getCxDbObjectId(handle), Access::write)) work(drawing, *now);
    };
}
/// Calls a member of an object again, with what it had before an edit.
template <class T, class C, class Result, class... Wanted, class... Old>
std::function<void(Drawing&)> again(const T& object, Result (C::*set)(Wanted...), Old... old) {
    return later<T>(object, [=](Drawing& drawing, T& now) { (now.*set)(valueIn(drawing, old)...); });
}

/// Sets an attribute again as it is now.
inline std::function<void(Drawing&)> attributeAgain(const RvcDbEntity& object, uint32_t id,
                                                    const RvcAttributeContext& context) {
    RvcAttribute old(id);
    object.getAttribute(old, context);
    return later<RvcDbEntity>(object, [=](Drawing& drawing, RvcDbEntity& now) {
        RvcAttributeContext there = context;
        there.object = valueIn(drawing, there.object);
        now.setAttribute(valueIn(drawing, old), there);
    });
}

/// A region of a corridor that is open for write.
struct AnyRegion {
    Opened<RvcDbCorridor> corridor;
    uint32_t baseline = 0, region = 0;

    AnyRegion(Drawing& drawing, Dice& dice) : corridor(any<RvcDbCorridor>(drawing, dice)) {
        if (corridor && corridor->baselineCount() > 0) baseline = dice.below(corridor->baselineCount());
        if (const uint32_t count = *this ? regions().size() : 0) region = dice.below(count);
    }
    explicit operator bool() const {
        return corridor && baseline < corridor->baselineCount() && region < regions().size();
    }
    const RegionList& regions() const { return corridor->imp().baselineAt(baseline)->regions; }
    CorridorRegion& operator*() const { return *corridor->imp().editRegion(baseline, region); }
    /// The subassemblies that the region applies; without a region there are none.
    CxDbObjectIdArray subassemblies() const {
        return *this ? (**this).assemblyData.getSubassemblyIds() : CxDbObjectIdArray();
    }
    /// Calls a member of the corridor for this region again, with what the region had before an edit.
    template <class Set, class... Old> std::function<void(Drawing&)> again(Set set, Old... old) const {
        return ::again(*corridor, set, baseline, region, std::move(old)...);
    }
    StationSpan span() const { return (**this).stations.range.span(); }
    std::string name() const {
        return say("region %d on baseline %d of %s", region + 1, baseline + 1, corridor->name());
    }
};

inline void fields(FieldList& file, RvcRegionSettingsRecord& settings) {
    file.hardPointer(settings.assemblyId);
    file.hardPointerMap(settings.targets);
    file.value(settings.targetLayers);
}
/// Hands a region again its assembly, what its subassemblies aim at, and where it has cross-sections.
inline std::function<void(Drawing&)> settingsAgain(const AnyRegion& region) {
    return [corridor = region.corridor->objectId(), b = region.baseline, r = region.region,
            old = *readRegionSettings(*region.corridor, region.baseline, region.region)](Drawing& drawing) {
        const RvcRegionSettingsRecord settings = valueIn(drawing, old);
        applyRegionSettings(valueIn(drawing, corridor), b, r, settings);
        const auto now = open<RvcDbCorridor>(valueIn(drawing, corridor), Access::write);
        if (!now || !now->imp().regionAt(b, r)) return;
        // What aimed nowhere is not among the settings.
        for (const CxDbObjectId id : now->imp().regionAt(b, r)->assemblyData.getSubassemblyIds())
            for (const ParamKind kind : targetKinds)
                if (!settings.targets.contains(id))
                    now->setRegionTargets({b, r, id, kind}, RvcVantrelScriptParamMap(*typeOf(kind)));
    };
}

/// Deletes a region that an edit has made, unless it has given way to a junction since.
inline std::function<void(Drawing&)> withoutRegion(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t made) {
    return later<RvcDbCorridor>(
        corridor, [baseline, guid = *corridor.getRegionGuid(baseline, made)](Drawing&, RvcDbCorridor& now) {
            if (const auto region = now.regionIndexFromGuid(baseline, guid)) now.deleteRegion(baseline, *region);
        });
}

/// A cross-section in a corridor, and one of its subassemblies.
struct AnySection : AnyRegion {
    RvcDbCorridor::StationElement at;

    AnySection(Drawing& drawing, Dice& dice) : AnyRegion(drawing, dice) {
        if (!AnyRegion::operator bool() || (**this).stationData().empty()) return;
        const auto& results = (**this).stationData();
        const auto& [station, result] = *std::next(results.begin(), dice.below(results.size()));
        if (result.records().empty()) return;
        at = {baseline, station, dice.oneOf(result.records()).first.id()};
    }
    explicit operator bool() const { return !at.subassembly.isNull(); }
    std::string name() const {
        const auto subassembly = open<RvcDbSubassembly>(at.subassembly, Access::read);
        return say("%s at station %.3f on baseline %d of %s", subassembly ? subassembly->subassemblyName() : "?",
                   at.station, baseline + 1, corridor->name());
    }
};
