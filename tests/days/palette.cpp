// Edits with parts that come with the product, and with all that these ask for.
#include "platform/settings/name_templates.h"
#include "roadway/assembly/assembly.h"
#include "roadway/codefiles/code_files.h"
#include "roadway/corridor/rebuild/target_parameters.h"
#include "tests/days/choices.h"

namespace {

/// Takes a part from the palette into an assembly: behind another one, between two, or in the place of one.
Made addStockPart(Drawing& drawing, Dice& dice) {
    const auto assembly = any<RvcDbAssembly>(drawing, dice);
    const CxDbObjectIdArray all = assembly ? assembly->getSubassemblyIdsByGroup() : CxDbObjectIdArray();
    if (all.empty()) return "";
    const CxDbObjectId existing = dice.oneOf(all);
    const char* const classes[]{"ConditionalCutOrFill",
                                "CrownedLane",
                                "CurbAndGutter",
                                "DaylightRockCut",
                                "DaylightSlope",
                                "Ditch",
                                "Lane",
                                "LinkToMarkedPoint",
                                "MarkPoint",
                                "Overlay_Mill_Level_1Lane_1Side",
                                "Overlay_Level_Crown",
                                "ShoulderWidening",
                                "Sidewalk",
                                "TrenchPipe2",
                                "TrenchPipe3"};
    const std::string name = dice.oneOf(classes);
    CxDbObjectId made;
    std::string other;
    {
        const auto neighbour = open<RvcDbSubassembly>(existing, Access::read);
        const auto part = drawing.add(std::make_unique<RvcDbSubassembly>());
        part->setAssemblyAndClassName({RvcFilename("VTRStockSubassemblies.dll"), "Subassembly." + name});
        part->setResourceModule(std::string(RvcZBRSubassemblyPathUtils::stockTexts));
        part->upgradeSubassemblyParams();
        part->setSubassemblyName(name);
        part->setSide(neighbour->side());
        made = part->objectId();
        other = neighbour->subassemblyName() + " in " + assembly->name();
    }
    switch (dice.below(4)) {
    case 0: return assembly->replaceSubassembly(existing, made) ? name + " in place of " + other : "";
    case 1: return assembly->insertSubassembly(existing, made, true, 1) ? name + " below " + other : "";
    default:
        return assembly->attachSubassembly(made, existing,
                                           dice.oneIn(3) ? RvcDbAssembly::AttachTo::firstPoint
                                                         : RvcDbAssembly::AttachTo::lastPoint)
                   ? Made{name + " at " + other, again(*assembly, &RvcDbAssembly::removeSubassembly, made)}
                   : "";
    }
}
/// Types a text that a part asks for: the name of a point, codes, a material.
Made changeText(Drawing& drawing, Dice& dice) {
    std::vector<std::pair<CxDbObjectId, std::string>> all;
    for (const CxDbObjectId id : objectsOf<RvcDbSubassembly>(&drawing)) {
        const auto part = open<RvcDbSubassembly>(id, Access::read);
        for (const auto& [name, value] : part->subassemblyData().params().map(ParamKind::text).values())
            if (Usage::admits(Usage::input, value.usage)) all.emplace_back(id, name);
    }
    if (all.empty()) return "";
    const auto& [id, name] = dice.oneOf(all);
    const auto part = open<RvcDbSubassembly>(id, Access::write);
    const std::string old = *part->getStringParam(name);
    const char* const texts[]{"Mark", "Top", "Datum, Pave", "ETW", ""};
    const std::string text = dice.oneOf(texts);
    if (text == old || !part->setStringParam(name, text)) return "";
    return {say("%s of %s from \"%s\" to \"%s\"", name, part->subassemblyName(), old, text),
            again(*part, &RvcDbSubassembly::setStringParam, name, old)};
}
/// Aims all parts of a region at one object, whatever they call it.
Made aimAll(Drawing& drawing, Dice& dice) {
    const AnyRegion region(drawing, dice);
    if (!region) return "";
    const bool isSurface = dice.oneIn(2);
    CxDbObjectIdArray candidates = objectsOf<RvcDbSurfaceTin>(&drawing);
    if (!isSurface) candidates = scanTargetCandidates(*region.corridor, LogicalName::offsets);
    if (candidates.empty()) return "";
    const CxDbObjectId object = dice.oneOf(candidates);
    RvcVantrelParamValue one(ParamType::object), several(ParamType::objects);
    one.set(object);
    several.set(std::vector{TesObjectReference(object)});
    RvcParameterTable rows = collectTargetParameters(*region.corridor, region.baseline, region.region);
    std::erase_if(rows, [&](const RvcParameterData& row) {
        return isSurface ? row.targetKind != LogicalName::surface
                         : row.targetKind != LogicalName::offsets && row.targetKind != LogicalName::offsetsByLayer;
    });
    if (rows.empty()) return "";
    for (RvcParameterData& row : rows)
        row.takeTargets(isSurface ? one : several);
    const auto back = settingsAgain(region);
    region.corridor->applyTargetParameterRecords(rows, true);
    return {say("%d of %s at %s", int(rows.size()), region.name(), nameOf(object)), back};
}

constexpr Edit ofPalette[]{
    {"Part from the palette", addStockPart},
    {"Text of a subassembly", changeText},
    {"All aimed at one object", aimAll},
};

} // namespace

std::span<const Edit> editsOfPalette() { return ofPalette; }
