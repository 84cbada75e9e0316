// Edits that people make through the product's other modules.
#include "platform/host/db/clone.h"
#include "platform/profiles/profile.h"
#include "platform/styles/style.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/editing/region_ends.h"
#include "roadway/corridor/editing/region_insertion.h"
#include "roadway/corridor/features/automatic_feature_line.h"
#include "roadway/corridor/features/masks_on_other_surfaces.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/corridor/rebuild/target_parameters.h"
#include "roadway/intersection/intersection.h"
#include "roadway/solids/solid_export.h"
#include "roadway/solids/solid_manager.h"
#include "roadway/transitions/transition.h"
#include "tests/days/choices.h"

namespace {

/// Types the end of a region, which may push its neighbour.
Made typeRegionEnd(Drawing& drawing, Dice& dice) {
    std::optional<AnyRegion> region(std::in_place, drawing, dice);
    if (!*region) return "";
    const auto [start, end] = region->span();
    const double station = dice.between(start - 30, end + 30);
    const bool atStart = dice.oneIn(2);
    const std::string name = region->name();
    const CxDbObjectId corridor = region->corridor->objectId();
    const uint32_t baseline = region->baseline, index = region->region;
    region.reset();
    const auto set = atStart ? setRegionStartStationChecked : setRegionEndStationChecked;
    return set(corridor, baseline, index, station, {}).done
               ? say(atStart ? "%s starts at %.3f" : "%s ends at %.3f", name, station)
               : "";
}
/// Inserts a region like another one, over what is there.
Made insertAlikeRegion(Drawing& drawing, Dice& dice) {
    std::optional<AnyRegion> region(std::in_place, drawing, dice);
    if (!*region) return "";
    const auto settings = readRegionSettings(*region->corridor, region->baseline, region->region);
    const auto [start, end] = region->span();
    const double from = dice.between(start, end), to = from + dice.between(5, 60);
    const std::string name = region->name();
    const CxDbObjectId corridor = region->corridor->objectId();
    const uint32_t baseline = region->baseline;
    region.reset();
    return insertRegion(corridor, baseline, *settings, "Bay", {from, to})
               ? say("one like %s from %.3f to %.3f", name, from, to)
               : "";
}
/// Gives a region another assembly, whose parts aim where those of the old one did.
Made carryTargets(Drawing& drawing, Dice& dice) {
    const AnyRegion region(drawing, dice);
    const auto assembly = any<RvcDbAssembly>(drawing, dice);
    if (!region || !assembly) return "";
    const CxDbObjectId old = *region.corridor->regionAssembly(region.baseline, region.region);
    if (old == assembly->objectId()) return "";
    carryTargetsToNewAssembly(*region.corridor, region.baseline, region.region, old, assembly->objectId());
    return region.corridor->setRegionAssembly(region.baseline, region.region, assembly->objectId())
               ? region.name() + " gets " + assembly->name()
               : "";
}
/// Lets the ground end at the masks of a corridor surface, which itself goes on there.
Made markGround(Drawing& drawing, Dice& dice) {
    const auto corridor = any<RvcDbCorridor>(drawing, dice);
    auto ground = any(drawing, dice, isGround);
    if (!corridor || !ground || corridor->surfaces().empty()) return "";
    const uint32_t surface = dice.below(corridor->surfaces().size());
    const std::string name = corridor->surfaces()[surface].name;
    if (corridor->surfaceMaskCount(name) == 0) return "";
    const uint32_t mask = dice.below(corridor->surfaceMaskCount(name));
    corridor->setSurfaceMaskKind(name, mask, corridor->surfaceMaskAt(name, mask)->flags | SurfaceMask::notApplied);
    const CxDbObjectId id = ground->objectId();
    const std::string groundName = ground->name();
    ground.close();
    return addSurfaceRegionBoundaries(*corridor, surface, id) ? "" : groundName + " ends at masks of " + name;
}
Made changeTrafficOfJunction(Drawing& drawing, Dice& dice) {
    const auto junction = any<RvcDbIntersection>(drawing, dice);
    if (!junction) return "";
    const IntersectionType old = junction->imp().type;
    junction->setIntersectionType(old == IntersectionType::trafficOnTheLeft ? IntersectionType::trafficOnTheRight
                                                                            : IntersectionType::trafficOnTheLeft);
    return {junction->name(), again(*junction, &RvcDbIntersection::setIntersectionType, old)};
}
/// Moves the start of a transition, and with the station lock all of its group.
Made moveTransition(Drawing& drawing, Dice& dice) {
    const AnyRegion region(drawing, dice);
    if (!region) return "";
    const Guid baseline = *region.corridor->getBaselineGuid(region.baseline);
    RvcCorridorTransitionGroupVector groups = region.corridor->getTransitionGroups(baseline);
    if (groups.empty() || groups[0].transitions.empty()) return "";
    const auto back = again(*region.corridor, &RvcDbCorridor::setTransitionGroups, baseline, groups);
    const size_t which = dice.below(groups[0].transitions.size());
    const double station = dice.between(region.span().start, region.span().end);
    groups[0].stationLock = dice.oneIn(2);
    groups[0].setTransitionStart(which, station);
    return region.corridor->setTransitionGroups(baseline, groups)
               ? Made{say("one on baseline %d of %s starts at %.3f", region.baseline + 1, region.corridor->name(),
                          station),
                      back}
               : "";
}
/// Copies a part of an assembly into a new group, perhaps in its place.
Made moveToGroup(Drawing& drawing, Dice& dice) {
    const auto assembly = any<RvcDbAssembly>(drawing, dice);
    const CxDbObjectIdArray all = assembly ? assembly->getSubassemblyIdsByGroup() : CxDbObjectIdArray();
    if (all.empty()) return "";
    const CxDbObjectId source = dice.oneOf(all), copy = cloneObjects({source}).find(source);
    const std::string name = open<RvcDbSubassembly>(source, Access::read)->subassemblyName();
    const std::string group = assembly->addGroup("More");
    if (dice.oneIn(2)) assembly->removeSubassembly(source);
    return assembly->addSubassembly(copy, group) ? name + " once more, in a group of its own in " + assembly->name()
                                                 : "";
}
Made changeChoice(Drawing& drawing, Dice& dice) {
    const auto subassembly = any<RvcDbSubassembly>(drawing, dice);
    if (!subassembly) return "";
    std::vector<std::string> names;
    for (const auto& [name, value] : subassembly->subassemblyData().params().map(ParamKind::integer).values())
        if (Usage::admits(Usage::input, value.usage)) names.emplace_back(name);
    if (names.empty()) return "";
    const std::string name = dice.oneOf(names);
    const int32_t old = *subassembly->getIntParam(name), value = old == 0 ? 1 : 0;
    if (!subassembly->setIntParam(name, value)) return "";
    return {say("%s of %s from %d to %d", name, subassembly->subassemblyName(), old, value),
            again(*subassembly, &RvcDbSubassembly::setIntParam, name, old)};
}
Made changeOptions(Drawing& drawing, Dice& dice) {
    const auto corridor = any<RvcDbCorridor>(drawing, dice);
    if (!corridor || corridor->baselineCount() == 0) return "";
    switch (dice.below(4)) {
    case 0: {
        const uint32_t old = corridor->optionWord();
        corridor->setOptionWord(old == 0 ? 1 : 0, dice.oneIn(2));
        return {"lines of " + corridor->name() + " are formed from the other side",
                again(*corridor, &RvcDbCorridor::setOptionWord, old, true)};
    }
    case 1: {
        const uint32_t baseline = dice.below(corridor->baselineCount());
        const std::string old = *corridor->baselineName(baseline);
        return corridor->setBaselineName(baseline, old + "+")
                   ? Made{say("baseline %d of %s has another name", baseline + 1, corridor->name()),
                          again(*corridor, &RvcDbCorridor::setBaselineName, baseline, old)}
                   : "";
    }
    case 2: {
        if (corridor->slopePatterns().empty()) return "";
        SlopePattern pattern = corridor->slopePatterns()[0];
        std::swap(pattern.upper, pattern.lower);
        return corridor->replaceSlopePattern(0, pattern) ? "the first slope pattern of " + corridor->name() + " runs up"
                                                         : "";
    }
    default: {
        if (corridor->featureLineCodes().empty()) return "";
        const auto& codes = corridor->featureLineCodes();
        const auto& [code, info] = *std::next(codes.begin(), dice.below(codes.size()));
        const CxDbObjectIdArray styles = objectsOf(info.styleId.runtimeClass(), &drawing);
        const std::string name(code);
        return !styles.empty() && corridor->setFeatureLineCodeStyle(name, dice.oneOf(styles))
                   ? name + " of " + corridor->name() + " has another style"
                   : "";
    }
    }
}
/// Keeps a whole corridor, or one of its regions, as solids.
Made exportRegion(Drawing& drawing, Dice& dice) {
    const AnyRegion region(drawing, dice);
    if (!region) return "";
    RvcCorridorSolidExportRequest request(region.corridor->objectId());
    request.exportLinks = false;
    if (dice.oneIn(3))
        request.selectAll({.required = {"Pave1"}});
    else if (!request.selectGroup(region.baseline, region.region))
        return "";
    if (exportSolids(request).empty()) return "";
    open<RvcDbCorridorSolidMgr>(RvcDbCorridorSolidMgr::getManagerId(drawing, true), Access::write)
        ->keep(region.corridor->objectId(), request.settings, std::move(request.results));
    return region.name() + ", or all";
}

constexpr Edit ofOtherModules[]{
    {"End of a region typed", typeRegionEnd},           {"Region like another one", insertAlikeRegion},
    {"Assembly with its targets", carryTargets},        {"Masks on the ground", markGround},
    {"Traffic of a junction", changeTrafficOfJunction}, {"Transition moved", moveTransition},
    {"Part in a group of its own", moveToGroup},        {"Choice of a subassembly", changeChoice},
    {"Options of a corridor", changeOptions},           {"Solids of a region made", exportRegion},
};

} // namespace

std::span<const Edit> editsOfOtherModules() { return ofOtherModules; }
