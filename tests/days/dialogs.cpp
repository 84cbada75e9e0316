// Edits that people make in dialogs and panels, or by picking in a section view; and parts of cross-sections that they
// draw themselves.
#include "platform/alignments/curb_return.h"
#include "platform/framework/display.h"
#include "platform/host/gi/draw_context.h"
#include "platform/profiles/profile.h"
#include "platform/sections/section_view.h"
#include "platform/styles/style.h"
#include "roadway/assembly/assembly.h"
#include "roadway/codefiles/code_files.h"
#include "roadway/corridor/features/automatic_feature_line.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/corridor/rebuild/target_parameters.h"
#include "roadway/intersection/intersection.h"
#include "roadway/intersection/upkeep.h"
#include "tests/days/choices.h"

namespace {

/// Hands on the targets of one region to another one by way of the table that people see.
Made copyTargets(Drawing& drawing, Dice& dice) {
    RvcParameterTable rows;
    std::string source;
    if (const AnyRegion region(drawing, dice); region) {
        rows = collectTargetParameters(*region.corridor, region.baseline, region.region);
        source = region.name();
    }
    const AnyRegion region(drawing, dice);
    if (!region) return "";
    RvcParameterTable own = collectTargetParameters(*region.corridor, region.baseline, region.region);
    copyTargetParameters(rows, own);
    const bool merge = dice.oneIn(2);
    const auto back = settingsAgain(region);
    region.corridor->applyTargetParameterRecords(own, merge);
    return {region.name() + " aims as " + source + (merge ? "" : ", and nowhere else"), back};
}

/// Picks pieces of a corridor where a section view shows it, and changes them.
Made changePicked(Drawing& drawing, Dice& dice) {
    const auto corridor = any<RvcDbCorridor>(drawing, dice);
    const CxDbObjectIdArray views = objectsOf<RvcDbSectionView>(&drawing);
    if (!corridor || views.empty()) return "";
    Recording recording;
    const CxGiWorldDraw host(recording);
    TesStreamCxGi out(&host);
    out.setViewObject(dice.oneOf(views), ViewKind::section);
    drawRepresentation(*corridor, out);
    std::vector<int64_t> points, links;
    for (const Primitive& piece : recording.picture)
        if (const auto element = corridor->elementAtMarker(piece.traits.marker))
            (element->kind == ElementKind::point ? points : links).push_back(piece.traits.marker);
    if (points.empty() || links.empty()) return "";
    const int64_t point = dice.oneOf(points), link = dice.oneOf(links);
    switch (dice.below(5)) {
    case 0: return corridor->addCodeAtMarker(link, "Mine") ? "" : "one of " + corridor->name() + " has a code more";
    case 1: return corridor->clearCodesAtMarker(link) ? "" : "one of " + corridor->name() + " has no codes";
    case 2: return corridor->splitPickedLink(link, "Mine") ? "a link of " + corridor->name() + " is split" : "";
    case 3:
        return corridor->removePickedElement(dice.oneIn(2) ? link : point) ? ""
                                                                           : "one of " + corridor->name() + " is gone";
    default:
        return corridor->addLinkBetweenPickedPoints(point, dice.oneOf(points), "Mine")
                   ? "a link more in " + corridor->name()
                   : "";
    }
}

Made changeManyRegions(Drawing& drawing, Dice& dice) {
    const AnyRegion region(drawing, dice);
    if (!region) return "";
    RvcDbCorridor& corridor = *region.corridor;
    if (dice.oneIn(3)) {
        std::vector<Guid> lines{*corridor.getBaselineGuid(region.baseline)};
        lines.push_back(*corridor.getBaselineGuid(dice.below(corridor.baselineCount())));
        return corridor.deleteBaselines(lines) ? say("up to two baselines of %s are gone", corridor.name()) : "";
    }
    RvcRegionFrequency frequency = RvcRegionFrequency::ofDrawing(&drawing);
    frequency.tangentFrequency = dice.between(8, 40);
    frequency.curveFrequency = dice.between(4, 20);
    frequency.frequencyOptions = (*region).stations.frequencyOptions;
    for (uint32_t i = 0; i < region.regions().size(); ++i)
        corridor.setRegionFrequency(region.baseline, i, frequency);
    return say("all regions on baseline %d of %s have sections every %.3f", region.baseline + 1, corridor.name(),
               frequency.tangentFrequency);
}
/// Builds a few regions and no others.
Made buildSomeRegions(Drawing& drawing, Dice& dice) {
    const AnyRegion region(drawing, dice);
    if (!region) return "";
    if (dice.oneIn(4))
        return region.corridor->rebuildSelfFollowingBaselines() ? "" : region.corridor->name() + " along its own lines";
    std::vector<RvcImpCorridor::RegionPlace> places{{region.baseline, region.region}};
    const uint32_t baseline = dice.below(region.corridor->baselineCount());
    if (const uint32_t count = region.corridor->regionCount(baseline).value_or(0); count > 0)
        places.push_back({baseline, static_cast<uint32_t>(dice.below(count))});
    return region.corridor->rebuildRegions(places, dice.oneIn(2)) ? "" : region.name() + " and another one";
}
Made changePathEnds(Drawing& drawing, Dice& dice) {
    const AnyRegion region(drawing, dice);
    if (!region || (*region).offsetBaselines.empty()) return "";
    const auto names = *region.corridor->getRegionOffsetBaselineNames(region.baseline, region.region);
    const std::string name = dice.oneOf(names);
    const bool atStart = dice.oneIn(2), follows = dice.oneIn(2);
    const auto set =
        atStart ? &RvcDbCorridor::setOffsetBaselineStartFollows : &RvcDbCorridor::setOffsetBaselineEndFollows;
    const bool old = atStart ? *region.corridor->getOffsetBaselineStartFollows(region.baseline, region.region, name)
                             : *region.corridor->getOffsetBaselineEndFollows(region.baseline, region.region, name);
    return ((*region.corridor).*set)(region.baseline, region.region, name, follows)
               ? Made{name + " in " + region.name() + (follows ? " follows its end" : " keeps its end"),
                      region.again(set, name, old)}
               : "";
}
Made changeSurfacePanel(Drawing& drawing, Dice& dice) {
    const auto corridor = any<RvcDbCorridor>(drawing, dice);
    if (!corridor || corridor->surfaces().empty()) return "";
    const uint32_t index = dice.below(corridor->surfaces().size());
    const std::string surface = corridor->surfaces()[index].name;
    const uint32_t masks = corridor->surfaceMaskCount(surface);
    const double station = dice.between(0, 600);
    switch (dice.below(6)) {
    case 0: return corridor->setSurfaceDescription(index, "Of " + corridor->name()) ? surface + " is described" : "";
    case 1: {
        const CxDbObjectIdArray styles = objectsOf(corridor->surfaces()[index].styleId.runtimeClass(), &drawing);
        return !styles.empty() && corridor->setSurfaceStyle(index, dice.oneOf(styles)) ? surface + " has another style"
                                                                                       : "";
    }
    case 2:
        return masks > 0 && corridor->setSurfaceMaskReferenceEnd(surface, masks - 1, 0, false, station)
                   ? say("the last mask of %s up to %.3f", surface, station)
                   : "";
    case 3: {
        if (masks == 0) return "";
        const auto mask = corridor->surfaceMaskAt(surface, masks - 1);
        return !mask->references.empty() && corridor->removeSurfaceMaskReference(
                                                surface, masks - 1, FeatureLineAddress(mask->references[0].address))
                   ? "the last mask of " + surface + " has a line less"
                   : "";
    }
    case 4: {
        if (masks < 2) return "";
        SurfaceMask mask = *corridor->surfaceMaskAt(surface, masks - 1);
        mask.name += "+";
        return corridor->replaceSurfaceMask(surface, 0, mask) ? "the first mask of " + surface + " is like the last one"
                                                              : "";
    }
    default: {
        const uint32_t patterns = corridor->slopePatterns().size();
        return patterns > 0 && corridor->setSlopePatternEnd(patterns - 1, false, station)
                   ? say("the last slope pattern of %s up to %.3f", corridor->name(), station)
                   : "";
    }
    }
}
Made changeJunctionAsAWhole(Drawing& drawing, Dice& dice) {
    const CxDbObjectIdArray all = objectsOf<RvcDbIntersection>(&drawing);
    if (all.empty()) return "";
    const CxDbObjectId id = dice.oneOf(all);
    const std::string name = open<RvcDbIntersection>(id, Access::read)->name();
    switch (dice.below(5)) {
    case 0: copyCurbReturnToOtherQuadrants(id, 1 + dice.below(4)); return "all corners of " + name + " are alike";
    case 1: return unlockIntersectionPvis(id) ? "side roads of " + name + " are free" : "";
    case 2: return lockSideRoadProfileToMainRoad(id) ? "side roads of " + name + " are led over the main one" : "";
    case 3: {
        const auto junction = open<RvcDbIntersection>(id, Access::read);
        const auto& road = dice.oneOf(junction->getRoads());
        return applyOffsetLengthOption(junction.get(), road.left.alignmentId)
                   ? ""
                   : "an edge in " + name + " is as long as settings say";
    }
    default: {
        RepairCount count;
        for (auto* const repair : {repairIntersectionOffsetAlignments, repairIntersectionOffsetProfiles,
                                   repairIntersectionCurbReturns, repairIntersectionCurbReturnProfiles})
            repair(id, true, count);
        return count.created > 0 ? say("%d lines of %s are made again", count.created, name) : "";
    }
    }
}
Made changeElevationPoints(Drawing& drawing, Dice& dice) {
    const auto line = any<RvcDbFeatureLine>(drawing, dice);
    if (!line || line->imp().vertices().size() < 2) return "";
    FeatureLineEdit edit(*line);
    if (const size_t count = line->imp().elevationPoints().size(); count > 0 && dice.oneIn(2)) {
        edit.removeElevationPoint(dice.below(count));
        return "one less on " + line->name();
    }
    const double parameter = dice.between(0.1, double(line->imp().vertices().size()) - 1.1),
                 elevation = dice.between(99, 108);
    edit.addElevationPoint({parameter, elevation});
    const CxGePoint3d place = *line->pointAt(parameter);
    return say("%s at (%.3f, %.3f) is %.3f high", line->name(), place.x, place.y, elevation);
}

// ---- Cross-sections that a user has drawn himself, without code

bool isDrawnByUser(const RvcDbSubassembly& part) { return part.codeKind() == SubassemblyCodeKind::none; }

/// Draws a kerbstone and lets it hang from a part of an assembly.
Made drawPart(Drawing& drawing, Dice& dice) {
    const auto assembly = any<RvcDbAssembly>(drawing, dice);
    const CxDbObjectIdArray all = assembly ? assembly->getSubassemblyIdsByGroup() : CxDbObjectIdArray();
    if (all.empty()) return "";
    const CxDbObjectId existing = dice.oneOf(all);
    const double width = dice.between(0.1, 1), height = dice.between(0.05, 0.5);
    CxDbObjectId made;
    {
        const auto part = drawing.add(std::make_unique<RvcDbSubassembly>());
        made = part->objectId();
        part->setCodeKind(SubassemblyCodeKind::none);
        part->setResourceModule(std::string(RvcZBRSubassemblyPathUtils::stockTexts));
        part->setSubassemblyName("Kerbstone");
        part->addPoint(0, 0, "Kerb_In");
        part->addPoint(0, height);
        part->addPoint(width, height, "Kerb_Out");
        part->addPoint(width, 0);
        const uint32_t shape = part->addShape("Curb");
        for (uint32_t i = 0; i < 4; ++i)
            part->addLinkToShape(shape, part->addLinkWithCodes(i, (i + 1) % 4, i == 1 ? "Top" : "Kerb"));
    }
    return assembly->attachSubassembly(made, existing, RvcDbAssembly::AttachTo::lastPoint)
               ? say("%.3f wide and %.3f high in %s", width, height, assembly->name())
               : "";
}
Made changeDrawnPart(Drawing& drawing, Dice& dice) {
    const auto part = any(drawing, dice, isDrawnByUser);
    if (!part || part->subassemblyData().pointCount() == 0) return "";
    const uint32_t point = dice.below(part->subassemblyData().pointCount());
    const std::string name = part->subassemblyName();
    switch (dice.below(7)) {
    case 0: return part->setPointOffset(point, dice.between(0, 2)) ? "a point of " + name + " lies further out" : "";
    case 1: return part->setPointElevation(point, dice.between(-1, 1)) ? "a point of " + name + " lies higher" : "";
    case 2: return part->addPointCode(point, "Mine") ? name + " has a code more" : "";
    case 3: return part->removePoint(point, dice.oneIn(2)) ? name + " has a point less" : "";
    case 4: return part->setAttachPoint(dice.oneIn(2), point) ? name + " hangs from another point" : "";
    case 5:
        return part->moveLayoutOrigin(part->location() + CxGeVector3d{dice.between(-1, 1), dice.between(-1, 1), 0})
                   ? name + " has another origin"
                   : "";
    default: part->clearLayoutGeometry(); return name + " is empty";
    }
}

constexpr Edit ofDialogs[]{
    {"Part drawn", drawPart},
    {"Drawn part changed", changeDrawnPart},
    {"Targets as in another region", copyTargets},
    {"Picked in a section view", changePicked},
    {"Regions together", changeManyRegions},
    {"Some regions built", buildSomeRegions},
    {"Ends of a path", changePathEnds},
    {"Panel of a surface", changeSurfacePanel},
    {"Junction as a whole", changeJunctionAsAWhole},
    {"Elevation point", changeElevationPoints},
};

} // namespace

std::span<const Edit> editsOfDialogs() { return ofDialogs; }
