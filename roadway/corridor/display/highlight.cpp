#include "roadway/corridor/display/highlight.h"

#include "platform/common/reset.h"
#include "platform/featurelines/feature_line.h"
#include "platform/framework/collected_graphics.h"
#include "platform/geometry/polygon.h"
#include "platform/hooks/pipe_network.h"
#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "platform/settings/settings.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/corridor/model/region_boundary.h"
#include "roadway/corridor/model/section_walk.h"

using Highlight = RvcCorridorHighlightDrawable;

namespace {

CxCmColor colour(int index) { return CxCmColor::index(index); }

/// Draws as the part of a highlight looks.
class PartScope : TraitsScope {
public:
    PartScope(DrawContext& out, const RvcHighlightGraphics& look) : TraitsScope(out) {
        out.traits.trueColor = look.color;
        out.traits.lineweight = look.lineweight;
    }
};

struct PartSettings {
    RvcHighlightGraphics Highlight::*part;
    uint32_t enabled, colour, lineweight;
};
constexpr PartSettings partSettings[] = {
    {&Highlight::baseline, attr::marksBaseline, attr::baselineColour, attr::baselineLineweight},
    {&Highlight::boundary, attr::marksBoundary, attr::boundaryColour, attr::boundaryLineweight},
    {&Highlight::horTargets, attr::marksTargets, attr::targetColour, attr::targetLineweight},
    {&Highlight::assembly, attr::marksAssembly, attr::assemblyColour, attr::assemblyLineweight},
};

struct LinkCodes : std::set<std::string> {};

} // namespace

std::set<std::string>& RvcCorridorHighlightDrawable::highlightLinkCodes() { return globalState<LinkCodes>(); }

// ---- Making a highlight

RvcCorridorHighlightDrawable::RvcCorridorHighlightDrawable(HighlightKind kind, CxDbObjectId corridor, uint32_t baseline,
                                                           uint32_t region, CxDbObjectId subassembly)
    : place_{baseline, region, subassembly},
      kind_(kind),
      corridor_(corridor) {
    readSettings();
}

RvcCorridorHighlightDrawable::RvcCorridorHighlightDrawable(CxDbObjectId corridor, CxGePoint3dArray points,
                                                           bool forceWidth)
    : kind_(kPointList),
      corridor_(corridor),
      lines_{std::move(points)},
      forceWidth_(forceWidth) {
    readSettings();
}

RvcCorridorHighlightDrawable::RvcCorridorHighlightDrawable(CxDbObjectId corridor, const RvcCorridorFeatureLine& line,
                                                           bool forceWidth)
    : kind_(kFeatureLine),
      corridor_(corridor),
      forceWidth_(forceWidth) {
    for (const auto& piece : line.pieces())
        lines_.push_back(RvcCorridorFeatureLine::placesOf(piece));
    readSettings();
}

RvcCorridorHighlightDrawable::RvcCorridorHighlightDrawable(CxDbObjectId object, bool forceWidth)
    : kind_(kObject),
      object_(object),
      forceWidth_(forceWidth) {
    readSettings();
}

void RvcCorridorHighlightDrawable::readSettings() {
    baseline = {true, colour(1), 50};
    boundary = {false, colour(4), 50};
    horTargets = {true, colour(5), 50};
    codeLinks = {false, colour(3), 50};
    assembly = {true, colour(4), 35};
    subassembly = {false, colour(5), 35};
    for (const PartSettings& row : partSettings) {
        RvcHighlightGraphics& part = this->*row.part;
        part.enabled = setting(nullptr, corridorSettings, row.enabled, part.enabled);
        part.color = setting(nullptr, corridorSettings, row.colour, part.color);
        part.lineweight = setting(nullptr, corridorSettings, row.lineweight, part.lineweight);
    }
}

void RvcCorridorTargetMappingHighlightDrawable::applyTargetMappingDefaults() {
    horTargets = {false, colour(2), 50};
    subassembly = {false, colour(5), 35};
    assembly.color = subassembly.color;
}

Opened<RvcDbAlignment> RvcCorridorHighlightDrawable::highlightedAlignment() const {
    const auto corridor = open<RvcDbCorridor>(kind_ == kBaseline ? corridor_ : CxDbObjectId(), Access::read);
    const auto id = corridor ? corridor->baselineAlignmentId(place_.baseline) : std::nullopt;
    return open<RvcDbAlignment>(id.value_or(CxDbObjectId()), Access::read);
}

bool RvcCorridorHighlightDrawable::setStationRange(double start, double end) {
    const auto alignment = highlightedAlignment();
    if (!alignment || !alignment->pointAt(start) || !alignment->pointAt(end)) return false;
    range_ = {std::min(start, end), std::max(start, end)};
    return true;
}

bool RvcCorridorHighlightDrawable::setStationRange(const CxGePoint3d& start, const CxGePoint3d& end) {
    const auto alignment = highlightedAlignment();
    const auto first = alignment ? alignment->stationOffsetOf(start) : std::nullopt;
    const auto last = alignment ? alignment->stationOffsetOf(end) : std::nullopt;
    return first && last && setStationRange(first->station, last->station);
}

// ---- Drawing

void RvcCorridorHighlightDrawable::draw(CxGiWorldDraw& out) {
    if (kind_ == kObject) return drawObject(out, object_);
    const auto corridor = open<RvcDbCorridor>(corridor_, Access::read);
    if (!corridor && kind_ != kPointList) return;
    switch (kind_) {
    case kBaseline: return drawBaseline(out, *corridor);
    case kFeatureLine:
    case kPointList:
        for (const CxGePoint3dArray& line : lines_)
            drawLine(out, line);
        return;
    case kRegion:
    case kTargetMapping:
        drawRegionBoundaries(out, *corridor);
        drawRegionAssemblies(out, *corridor);
        drawTargets(out, *corridor);
        if (kind_ == kTargetMapping) drawSubassembly(out, place_.subassembly);
        return;
    case kObject: return;
    }
}

void RvcCorridorHighlightDrawable::drawLine(CxGiWorldDraw& out, std::span<const CxGePoint3d> points,
                                            bool closed) const {
    if (points.size() < 2) return;
    if (drawsWide())
        drawWide(out, points, pixelSize(out), closed);
    else
        out.polyline(points, closed);
}

void RvcCorridorHighlightDrawable::drawBaseline(CxGiWorldDraw& out, const RvcDbCorridor& corridor) const {
    if (!baseline.enabled) return;
    const PartScope look(out, baseline);
    drawAlignment(out, corridor.baselineAlignmentId(place_.baseline).value_or(CxDbObjectId()));
}

void RvcCorridorHighlightDrawable::drawRegionBoundaries(CxGiWorldDraw& out, const RvcDbCorridor& corridor) const {
    const auto [line, region, ignored] = place_;
    const auto* shown = corridor.imp().regionAt(line, region);
    if (!boundary.enabled || !shown) return;
    const PartScope look(out, boundary);
    const auto drawOutline = [&](std::string_view name, const StationSpan& span) {
        const auto edges = corridor.regionBoundaryPoints(line, region, name, false);
        if (!edges) return;
        BoundaryStrip strip;
        strip.add(*edges, span);
        const CxGePoint3dArray outline = RvcGeUtils::inSpace(strip.take());
        drawLine(out, outline, outline.size() > 2);
    };
    for (const std::string& name : shown->offsetBaselineNames())
        if (const auto span = corridor.imp().offsetBaselineSpan(line, region, name)) drawOutline(name, *span);
    drawOutline("", corridor.imp().baselines[line].regionSpan(region));
}

void RvcCorridorHighlightDrawable::drawRegionAssemblies(CxGiWorldDraw& out, const RvcDbCorridor& corridor) const {
    const auto [line, region, only] = place_;
    if (!corridor.imp().regionAt(line, region)) return;
    const bool drawsElements = assembly.enabled || subassembly.enabled;
    if (!drawsElements && !codeLinks.enabled) return;
    const PartScope look(out, assembly);
    for (SectionWalk walk(corridor.imp().baselines[line], region); walk.nextStation();)
        while (const PlacedSection* section = walk.nextSection()) {
            if (subassembly.enabled && section->subassembly != only) continue;
            if (drawsElements) drawPoints(out, corridor, *section);
            drawLinks(out, corridor, *section);
        }
}

void RvcCorridorHighlightDrawable::drawPoints(CxGiWorldDraw& out, const RvcDbCorridor& corridor,
                                              const PlacedSection& section) const {
    CxGePoint3dArray places;
    for (const RvcSubassemblyPointData& point : section.data->points())
        if (corridor.imp().codeSwitches.isAnyOn(ElementKind::point, point.codes))
            places.push_back(section.locationOf(point));
    if (!places.empty()) out.points(places);
}

void RvcCorridorHighlightDrawable::drawLinks(CxGiWorldDraw& out, const RvcDbCorridor& corridor,
                                             const PlacedSection& section) const {
    const auto drawLink = [&](const RvcSubassemblyLinkData& link) {
        CxGePoint3dArray places;
        for (const uint32_t index : link.pointIndices)
            if (const auto* point = section.data->point(index)) places.push_back(section.locationOf(*point));
        drawLine(out, places);
    };
    const CodeSwitches& switches = corridor.imp().codeSwitches;
    for (const RvcSubassemblyLinkData& link : section.data->links()) {
        const bool isShown = switches.isAnyOn(ElementKind::link, link.codes);
        if (isShown && (assembly.enabled || subassembly.enabled)) drawLink(link);
        const auto isMarked = [&](const std::string& code) {
            return switches.isOn(ElementKind::link, code) && highlightLinkCodes().contains(code);
        };
        if (!codeLinks.enabled || std::ranges::none_of(link.codes, isMarked)) continue;
        const PartScope look(out, codeLinks);
        drawLink(link);
    }
}

void RvcCorridorHighlightDrawable::drawTargets(CxGiWorldDraw& out, const RvcDbCorridor& corridor) const {
    const auto* region = corridor.imp().regionAt(place_.baseline, place_.region);
    if (!region) return;
    std::vector<ParamKind> kinds;
    if (horTargets.enabled) kinds = {ParamKind::alignment, ParamKind::offsetTargets, ParamKind::elevationTargets};
    if (kind_ == kTargetMapping && showsSurfaceTargets) kinds.push_back(ParamKind::surface);
    if (kind_ == kTargetMapping && showsProfileTargets) kinds.push_back(ParamKind::profile);

    std::set<TesObjectReference> targets;
    for (const auto& [id, params] : *region->subassemblyParams) {
        if (!region->runs(id) || (subassembly.enabled && id != place_.subassembly)) continue;
        for (const ParamKind kind : kinds)
            for (const auto& [name, value] : params.map(kind).values()) {
                if (const auto single = value.get<CxDbObjectId>()) targets.insert({*single});
                if (const auto* many = value.getIf<std::vector<TesObjectReference>>())
                    targets.insert(many->begin(), many->end());
            }
    }
    const PartScope look(out, horTargets);
    for (const TesObjectReference& target : targets) {
        const TransformScope placed(out, target.placement());
        drawObject(out, target.id());
    }
}

void RvcCorridorHighlightDrawable::drawSubassembly(CxGiWorldDraw& out, CxDbObjectId id) const {
    const PartScope look(out, subassembly);
    if (const auto entity = open<RvcDbEntity>(id, Access::read)) drawEntityGraphics(out, *entity);
}

// ---- Single objects

void RvcCorridorHighlightDrawable::drawAlignment(CxGiWorldDraw& out, CxDbObjectId id) const {
    const auto alignment = open<RvcDbAlignment>(id, Access::read);
    const StationSpan span =
        alignment ? range_.value_or(StationSpan{alignment->startStation(), alignment->endStation()}) : StationSpan();
    const auto line = alignment ? alignment->polyline(span.start, span.end) : nullptr;
    if (line && line->vertices.size() > 1) drawPolyline(out, *line, drawsWide());
}

void RvcCorridorHighlightDrawable::drawPolyline(CxGiWorldDraw& out, CxDbPolyline& line, bool wide) {
    if (wide) line.constantWidth = lineWidth(out.traits.lineweight, pixelSize(out));
    for (CxDbPolyline::Vertex& vertex : line.vertices)
        if (wide) vertex.startWidth = vertex.endWidth = -1;
    out.polyline(line);
}

void RvcCorridorHighlightDrawable::drawEntityGraphics(CxGiWorldDraw& out, const CxDbEntity& entity) const {
    const CollectedGraphics lines = collectGraphics(entity);
    for (const LineSegment& segment : lines.segments)
        drawLine(out, std::array{segment.start, segment.end});
    for (const CxGeCircArc3d& arc : lines.arcs) {
        if (drawsWide())
            drawWide(out, arc, pixelSize(out));
        else
            out.path({arc});
    }
}

void RvcCorridorHighlightDrawable::drawObject(CxGiWorldDraw& out, CxDbObjectId id) const {
    const CxRxClass* type = id.runtimeClass();
    if (!type) return;
    const auto isA = [&](const CxRxClass* other) { return other && type->derivesFrom(other); };
    if (isA(desc<RvcDbAlignment>())) return drawAlignment(out, id);
    if (isA(desc<CxDbPolyline>())) { // with its own widths, unless lineweights have to be shown by widths
        const auto line = open<CxDbPolyline>(id, Access::read);
        const std::unique_ptr<CxDbObject> copy = line ? line->clone() : nullptr;
        if (copy) drawPolyline(out, static_cast<CxDbPolyline&>(*copy), !showsLineweights(database()));
        return;
    }
    if (isA(desc<CxDb2dPolyline>())) {
        const PartScope look(out, horTargets);
        const auto line = open<CxDb2dPolyline>(id, Access::read);
        const std::unique_ptr<CxDbPolyline> copy = line ? line->toPolyline() : nullptr;
        if (copy) drawPolyline(out, *copy, drawsWide());
        return;
    }
    if (isA(desc<RvcDbSurfaceTin>())) {
        const auto surface = open<RvcDbSurfaceTin>(id, Access::read);
        for (const auto& border : surface ? surface->surface().borders() : std::vector<CxGePoint3dArray>())
            drawWide(out, border, pixelSize(out), true);
        return;
    }
    if (isPipeNetwork(id)) {
        const auto& partsOf = pipeNetworkHooks().parts;
        for (const CxDbObjectId part : (partsOf ? partsOf(id) : std::nullopt).value_or(CxDbObjectIdArray()))
            if (const auto pipe = open<CxDbEntity>(part, Access::read)) drawEntityGraphics(out, *pipe);
        return;
    }
    for (const CxRxClass* lines :
         {desc<RvcDbFeatureLine>(), desc<CxDb3dPolyline>(), desc<RvcDbVAlignment>(), cxrxFindCxRxClass("RvcDbPipe")})
        if (isA(lines)) {
            if (const auto entity = open<CxDbEntity>(id, Access::read)) drawEntityGraphics(out, *entity);
            return;
        }
}

void RvcCorridorHighlightDrawable::drawEntityCopy(const CxDbEntity& entity, CxGiViewportDraw& out) const {
    const std::unique_ptr<CxDbObject> copy = entity.clone();
    auto& drawn = static_cast<CxDbEntity&>(*copy);
    drawn.setColor(horTargets.color);
    drawn.setLineweight(horTargets.lineweight);
    out.draw(drawn);
}
