// Makes the assembly sets that come with the product: for each system of units a file that names an assembly for every
// type of region in a junction, and the drawings of these assemblies beside it.
#include "platform/files/environment.h"
#include "platform/settings/units.h"
#include "roadway/intersection/assembly_set.h"
#include "sample/assembly_builder.h"
#include "sample/host_program.h"

#include <cstdio>

namespace {

using Part = AssemblyBuilder::Part;
using enum AssemblyBuilder::Side;

const Part lane{"Lane", 0};
/// A lane with all that lies beside it in a town, and one that ends at other pavement.
const std::vector<Part> street{lane, {"CurbAndGutter", 1}, {"Sidewalk", 3}, {"DaylightSlope", 1}}, pavement{lane};
/// The same without the lane, which a curb return has on its inside.
const std::vector<Part> kerb{{"CurbAndGutter", 0}, {"Sidewalk", 3}, {"DaylightSlope", 1}};

const struct {
    std::string_view name;
    const std::vector<Part>*left, *right;
    std::vector<RegionType> types;
} assemblies[]{
    {"Street", &street, &street, {RegionType::mainRoadTypicalSection, RegionType::sideRoadTypicalSection}},
    {"Street through a junction", &pavement, &pavement, {RegionType::throughRoad}},
    {"Curb return", &pavement, &kerb, {RegionType::curbReturnSection}},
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

bool makeSet(Unit units) {
    CxDbDatabase drawing;
    const WorkingDatabase working(&drawing);
    setLinearUnit(drawing, units);
    RvcIntersectionAssemblySet set;
    set.resetToDefaults();
    for (const auto& [name, leftParts, rightParts, types] : assemblies) {
        AssemblyBuilder builder(drawing, name, {});
        // Along a curb return the pavement comes first: what comes first reaches for the other edges.
        if (leftParts) builder.addSide(left, *leftParts);
        if (rightParts) builder.addSide(right, *rightParts);
        builder.finish();
        for (int32_t kind = 0; kind < 4; ++kind)
            for (const RegionType type : types)
                if (set.isAssemblySetRegionTypeAllowed(kind, static_cast<int32_t>(type)))
                    set.setAssemblyName(kind, static_cast<int32_t>(type), std::string(name));
    }
    const std::string folder = GetDefaultAssembliesFolder();
    std::filesystem::create_directories(RvcFilename(RvcWin32Utils::expand(folder).value_or("")).local());
    return set.saveToXml(folder + "\\Streets.xml");
}

} // namespace

int main() {
    useProgramFolder();
    const LoadedModule module;
    if (module && makeSet(unit::metre) && makeSet(unit::foot)) return 0;
    std::fputs("The stock assemblies could not be made.\n", stderr);
    return 1;
}
