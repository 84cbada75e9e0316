// Makes the assembly sets that come with the product: for each system of units and each side of traffic a file that
// names an assembly for every type of region in a junction, and the drawings of these assemblies beside it.
#include "platform/files/environment.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "roadway/intersection/assembly_set.h"
#include "roadway/intersection/attribute_ids.h"
#include "roadway/module/host_program.h"
#include "roadway/subassembly/subassembly.h"
#include "sample/assembly_builder.h"

#include <cstdio>

namespace {

using Part = AssemblyBuilder::Part;
using enum AssemblyBuilder::Side;

const Part lane{"Lane", 0};
/// A lane with all that lies beside it in a town, and one that ends at other pavement.
const std::vector<Part> street{lane, {"CurbAndGutter", 1}, {"Sidewalk", 3}, {"DaylightSlope", 1}}, pavement{lane};
/// What lies beside the lane in a town. A curb return has its lane on the inside.
const std::vector<Part> kerb{{"CurbAndGutter", 0}, {"Sidewalk", 3}, {"DaylightSlope", 1}};

struct Assembly {
    std::string_view name;
    const std::vector<Part>*left, *right;
    std::vector<RegionType> types;
};
const Assembly streets[]{
    {"Street", &street, &street, {RegionType::mainRoadTypicalSection, RegionType::sideRoadTypicalSection}},
    {"Street through a junction", &pavement, &pavement, {RegionType::throughRoad}},
    {"Street, open to the right", &street, &pavement, {RegionType::mainRoadFullSectionDaylightLeft}},
    {"Street, open to the left", &pavement, &street, {RegionType::mainRoadFullSectionDaylightRight}},
    {"Left half of a street",
     &street,
     nullptr,
     {RegionType::mainRoadHalfSectionDaylightLeft, RegionType::sideRoadHalfSectionDaylightLeft}},
    {"Right half of a street",
     nullptr,
     &street,
     {RegionType::mainRoadHalfSectionDaylightRight, RegionType::sideRoadHalfSectionDaylightRight}},
};
/// A curb return runs with the traffic that turns around its corner: the kerb lies on the side to which traffic keeps.
const struct {
    IntersectionType traffic;
    Assembly assembly;
} curbReturns[]{
    {IntersectionType::trafficOnTheRight, {"Curb return", &pavement, &kerb, {RegionType::curbReturnSection}}},
    {IntersectionType::trafficOnTheLeft,
     {"Curb return, traffic on the left", &kerb, &pavement, {RegionType::curbReturnSection}}},
};

/// How far out the edges of roads lie in a junction, unless users say otherwise: so wide are the lanes that lead there.
double laneWidth(CxDbDatabase& drawing) {
    const auto settings = open<RvcDbSettings>(commandSettings(&drawing, createIntersectionSettings), Access::read);
    return valueOf(*settings, attr::ixMainLeftOffset, 0.0);
}

void build(CxDbDatabase& drawing, const Assembly& assembly) {
    AssemblyBuilder builder(drawing, assembly.name, {});
    // Along a curb return the pavement comes first: what comes first reaches for the other edges.
    const bool startsOnTheLeft = assembly.left == &pavement;
    for (const auto side : {startsOnTheLeft ? left : right, startsOnTheLeft ? right : left})
        if (const auto* parts = side == left ? assembly.left : assembly.right) {
            const auto first = open<RvcDbSubassembly>(builder.addSide(side, *parts), Access::write);
            if (parts != &kerb) first->setDoubleParam("Width", laneWidth(drawing));
        }
    builder.finish();
}

void use(RvcIntersectionAssemblySet& set, const Assembly& assembly) {
    for (int32_t kind = 0; kind < 4; ++kind)
        for (const RegionType type : assembly.types)
            if (set.isAssemblySetRegionTypeAllowed(kind, static_cast<int32_t>(type)))
                set.setAssemblyName(kind, static_cast<int32_t>(type), std::string(assembly.name));
}

bool makeSets(Unit units) {
    CxDbDatabase drawing;
    const WorkingDatabase working(&drawing);
    setLinearUnit(drawing, units);
    const std::string folder = GetDefaultAssembliesFolder();
    std::filesystem::create_directories(RvcFilename(RvcWin32Utils::expand(folder).value_or("")).local());
    RvcIntersectionAssemblySet set;
    set.resetToDefaults();
    for (const Assembly& street : streets) {
        build(drawing, street);
        use(set, street);
    }
    bool isWhole = true;
    for (const auto& [traffic, curbReturn] : curbReturns) {
        build(drawing, curbReturn);
        use(set, curbReturn);
        isWhole &= set.saveToXml(folder + "\\" + RvcIntersectionAssemblySet::stockFileFor(traffic));
    }
    return isWhole;
}

} // namespace

int main() {
    useProductFolder();
    const LoadedModule module;
    if (module && makeSets(unit::metre) && makeSets(unit::foot)) return 0;
    std::fputs("The stock assemblies could not be made.\n", stderr);
    return 1;
}
