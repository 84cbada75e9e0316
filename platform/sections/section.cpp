#include "platform/sections/section.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/drawing_data.h"
#include "platform/framework/relations.h"
#include "platform/hooks/land_hooks.h"
#include "platform/host/db/clone.h"
#include "platform/styles/style_audit.h"
#include "platform/surfaces/surface_entity.h"
#include "platform/views/graph_view.h"

#include <algorithm>

namespace {

/// Keeps the surfaces of corridors. Sections come in rows, one for each sample line: what the first one had made serves
/// the others too.
class CorridorSurfaces {
public:
    /// The surface of a revision; if that is not known, as it is now, and its revision too. Null: the corridor has no
    /// such surface.
    const RvcSurfaceTin* get(CxDbObjectId corridor, const Guid& key, CorridorSurfaceRevision& revision) {
        Entry& known = made_[{corridor, key}];
        const auto isKnown = [&] { return known.surface && revision.results != 0 && known.revision == revision; };
        if (isKnown()) return &known.surface->surface();
        revision = {};
        landHooks().updateCorridorSurfaceRevision(corridor, key, revision);
        if (isKnown()) return &known.surface->surface();
        known = {revision, std::make_unique<RvcDbSurfaceTin>()};
        if (!landHooks().copyCorridorSurface(*known.surface, corridor, key)) known.surface.reset();
        return known.surface ? &known.surface->surface() : nullptr;
    }

private:
    struct Entry {
        CorridorSurfaceRevision revision;
        std::unique_ptr<RvcDbSurfaceTin> surface;
    };
    std::map<std::pair<CxDbObjectId, Guid>, Entry> made_;
};

/// The revision of the surface that a section cuts; the last cut had the given one. Empty: nobody can tell.
CorridorSurfaceRevision revisionOf(const RvcImpSection& section, CorridorSurfaceRevision revision) {
    const CxDbObjectId source = section.source.objectId();
    if (const auto surface = open<RvcDbSurfaceTin>(source, Access::read)) return {.results = surface->revision()};
    const bool isKnown = landHooks().updateCorridorSurfaceRevision(source, section.surfaceKey, revision);
    return isKnown ? revision : CorridorSurfaceRevision();
}

/// The two corners of a line between which an offset lies.
std::optional<std::pair<CxGePoint2d, CxGePoint2d>> stretchAt(const std::vector<CxGePoint2dArray>& lines,
                                                             double offset) {
    for (const CxGePoint2dArray& line : lines) {
        if (line.size() < 2 || offset < line.front().x || offset > line.back().x) continue;
        const auto after = std::max(std::ranges::lower_bound(line, offset, {}, &CxGePoint2d::x), line.begin() + 1);
        return std::pair(*std::prev(after), *after);
    }
    return {};
}

} // namespace

Crvx::ErrorStatus RvcImpSection::update(RvcDbSampleLine* line) {
    if (!line) return Crvx::eInvalidInput;
    if (!isUpdateAllowed() || (entity() && entity()->isErased())) return Crvx::eOk;
    const CorridorSurfaceRevision last = basis_ ? basis_->revision : CorridorSurfaceRevision();
    Basis basis{source.objectId(), surfaceKey, revisionOf(*this, last), {}, {}, -line->width(AlignmentSide::left)};
    const auto way = line->geometry();
    if (!way.empty()) {
        basis.left = pointAt(way.front(), 0);
        basis.right = pointAt(way.back(), 1);
    }
    if (basis_ == basis && basis.revision.results != 0) return Crvx::eOk;

    if (entity()) entity()->assertWriteEnabled();
    basis_ = basis;
    lines_.clear();
    isCut_ = way.empty();
    return open<CxDbObject>(basis.source, Access::read).status();
}

const std::vector<CxGePoint2dArray>& RvcImpSection::lines() const {
    if (isCut_) return lines_;
    const auto cut = [&](const RvcSurfaceTin& surface) {
        isCut_ = true;
        for (const CxGePoint3dArray& line : surface.cutAlong(basis_->left, basis_->right)) {
            CxGePoint2dArray& points = lines_.emplace_back();
            for (const CxGePoint3d& point : line)
                points.push_back({basis_->start + point.planDistanceTo(basis_->left), point.z});
        }
    };
    if (const auto surface = open<RvcDbSurfaceTin>(basis_->source, Access::read)) {
        basis_->revision = {.results = surface->revision()};
        cut(surface->surface());
    } else if (CxDbDatabase* drawing = basis_->source.database(); drawing && !surfaceKey.isNull())
        if (const auto* made =
                drawingData<CorridorSurfaces>(*drawing).get(basis_->source, surfaceKey, basis_->revision))
            cut(*made);
    return lines_;
}

void RvcImpSection::collectReferences(ReferenceCollector& references) const {
    RvcImpGeo::collectReferences(references);
    references.add(sampleLineId);
    references.add(source.objectId());
    references.add(styleId);
}

void RvcImpSection::fields(FieldList& file) {
    RvcImpGeo::fields(file);
    file.softPointer(sampleLineId);
    file.hardPointer(styleId);
    file.value(source);
    file.value(surfaceKey);
    file.value(offsetMode);
    file.value(limitsFrozen);
    file.value(state);
    if (file.kind() == FilerKind::undo) return;
    if (file.writing()) lines();
    file.list(lines_);
    if (!file.reading()) return;
    isCut_ = true;
    basis_.reset();
}

const StyleClass& RvcImpSection::styleClass() const { return styles::section; }

Crvx::ErrorStatus RvcImpSection::audit(CxDbAuditInfo& info) {
    ReferenceAudit audit(info, RvcImpGeo::audit(info));
    if (entity()) checkStyle(audit, *entity(), styleId, styleClass());
    return audit.result();
}

void RvcDbSection::take(const RvcSampledObjectInfo& source, const RvcDbSampleLine& line) {
    assertWriteEnabled();
    imp().source = source.object;
    imp().surfaceKey = source.surfaceKey;
    imp().sampleLineId = line.objectId();
    imp().styleId = source.styleId.isAlive() ? source.styleId : CxDbObjectId(); // without one it gets the usual style
    imp().offsetMode = source.mode;
}

CxDbObjectId RvcDbSection::styleId() const {
    assertReadEnabled();
    return imp().styleId;
}

Crvx::ErrorStatus RvcDbSection::setStyleId(CxDbObjectId style) { return storeStyle(*this, imp().styleId, style); }

std::optional<double> RvcDbSection::elevationAt(double offset) const {
    assertReadEnabled();
    const auto stretch = stretchAt(imp().lines(), offset);
    if (!stretch) return {};
    const auto& [before, after] = *stretch;
    return std::lerp(before.y, after.y, (offset - before.x) / (after.x - before.x));
}

std::optional<CxGeVector3d> RvcDbSection::directionAt(double offset) const {
    assertReadEnabled();
    const auto stretch = stretchAt(imp().lines(), offset);
    if (!stretch) return {};
    const PlanVector along = stretch->second - stretch->first;
    return CxGeVector3d{along.x, along.y, 0}.normalized(0);
}

std::optional<std::pair<double, double>> RvcDbSection::elevationRange() const {
    assertReadEnabled();
    std::optional<std::pair<double, double>> range;
    for (const CxGePoint2dArray& line : imp().lines())
        for (const CxGePoint2d& point : line) {
            if (!range) range = {point.y, point.y};
            range = {std::min(range->first, point.y), std::max(range->second, point.y)};
        }
    return range;
}

bool RvcDbSection::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    assertReadEnabled();
    const auto is = [&](const auto& value) { return value && attribute.set(*value) == Crvx::eOk; };
    const auto elevation = [&](double std::pair<double, double>::*limit) {
        const auto range = elevationRange();
        return range ? std::optional((*range).*limit) : std::nullopt;
    };
    switch (attribute.id()) {
    case attr::sectionStation: {
        const auto line = open<RvcDbSampleLine>(imp().sampleLineId, Access::read);
        return is(line ? std::optional(line->station()) : std::nullopt);
    }
    case attr::sectionMode: return is(std::optional(imp().offsetMode));
    case attr::sectionLow: return is(elevation(&std::pair<double, double>::first));
    case attr::sectionHigh: return is(elevation(&std::pair<double, double>::second));
    }
    return RvcDbBridgeImpl::getAttribute(attribute, context);
}

bool RvcDbSection::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context) {
    if (attribute.id() != attr::sectionMode) return RvcDbBridgeImpl::setAttribute(attribute, context);
    const auto mode = attribute.get<int32_t>();
    if (!mode) return false;
    storeField(*this, imp().offsetMode, *mode, Change::settings);
    return true;
}

CxDbObjectIdArray RvcDbSection::drawnTogether() const {
    const auto line = open<RvcDbSampleLine>(imp().sampleLineId, Access::read);
    return line ? GraphView::drawnIn(line->sectionViews()) : CxDbObjectIdArray();
}

void RvcDbSection::followSources() {
    const auto line = open<RvcDbSampleLine>(imp().sampleLineId, Access::read);
    const WriteAccess write(*this);
    if (line && write) imp().update(line.get());
}

Opened<CxDbObject> RvcDbSection::subDeepClone(CxDbObjectId owner, IdMap& ids, bool primary) {
    if (ids.from == ids.to && !ids.covers(imp().sampleLineId)) return Crvx::eOk;
    return RvcDbBridgeImpl::subDeepClone(owner, ids, primary);
}
