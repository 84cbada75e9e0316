#include "roadway/rehab/recognition.h"

#include "platform/common/text.h"
#include "platform/geometry/point.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/roadwaystate/roadway_state_data.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

using Type = RvcRehabSubassemblyType;

constexpr std::pair<std::string_view, Type> classes[] = {
    {"Subassembly.Overlay_Level_1Lane_1Side", Type::level},
    {"Subassembly.Overlay_Mill_1Lane_1Side", Type::mill},
    {"Subassembly.Overlay_Mill_Level_1Lane_1Side", Type::millAndLevel},
    {"Subassembly.Overlay_Level_Crown", Type::levelCrown},
    {"Subassembly.Overlay_Mill_Crown", Type::millCrown},
    {"Subassembly.Overlay_Mill_Level_Crown", Type::millAndLevelCrown},
};

/// The sides for which a parameter has variants of its name, in the order of their keys.
constexpr std::array<std::string_view, 3> sides{"", "Left", "Right"};
std::string variant(std::string_view side, std::string_view name, bool parted = true) {
    return std::string(side) + (parted && !side.empty() ? " " : "") + std::string(name);
}

std::optional<double> real(const RvcSubassemblyData& section, std::string_view name) {
    const auto found = section.findParam(name, ParamKind::real);
    return found ? found.value->get<double>() : std::nullopt;
}
std::optional<int32_t> integer(const RvcSubassemblyData& section, std::string_view name) {
    const auto found = section.findParam(name, ParamKind::integer);
    return found ? found.value->get<int32_t>() : std::nullopt;
}

constexpr std::string_view corrected = "Corrected Cross Slope";

/// The corrected slope of a single lane, else that of one side of a crown.
std::optional<double> correctedSlope(const RvcSubassemblyData& section, std::string_view side) {
    const auto own = real(section, corrected);
    return own ? own : real(section, variant(side, corrected));
}

bool isBeyond(double value, double limit) { return value - limit > CxGeContext::gTol.equalPoint; }

} // namespace

Type rehabTypeOf(const RvcDbSubassembly& subassembly) {
    subassembly.assertReadEnabled();
    const auto& [path, className] = subassembly.imp().code;
    const std::string file = lowerCase(path.name());
    if (file != "vtrstocksubassemblies.dll" && file != "vtrstocksubassemblies_newrehab.dll") return Type::none;
    const auto row = std::ranges::find(classes, className, &std::pair<std::string_view, Type>::first);
    return row == std::end(classes) ? Type::none : row->second;
}

std::optional<double> getCrossSlopeBreak(const RvcSubassemblyData& section, const RvcSubassemblyData& other) {
    if (&section == &other) {
        const auto left = real(section, variant("Left", corrected)), right = real(section, variant("Right", corrected));
        return left && right ? std::optional(std::abs(*left + *right)) : std::nullopt;
    }
    const auto own = correctedSlope(section, "Left"), others = correctedSlope(other, "Right");
    const auto ownSide = integer(section, "Side"), side = ownSide ? ownSide : integer(other, "Side");
    if (!own || !others || !side) return {};
    return *side == 0 ? *others - *own : *own - *others;
}

std::optional<double> getCrossSlopeChangeRate(const RvcSubassemblyData& section, const RvcSubassemblyData& earlier,
                                              bool left) {
    const auto end = section.firstPointX(), start = earlier.firstPointX();
    if (!start || !end || !isBeyond(*end, *start)) return {};
    const std::string_view side = left ? "Left" : "Right";
    const auto now = correctedSlope(section, side), before = correctedSlope(earlier, side);
    return now && before ? std::optional(std::abs(*now - *before) / (*end - *start)) : std::nullopt;
}

RehabValues getLevelingParameters(const RvcSubassemblyData& section) {
    RehabValues values;
    for (int32_t i = 0; const std::string_view side : sides) {
        const int32_t key = i++;
        const auto controlPoint = integer(section, variant(side, "Control Point Index"));
        const auto clearance = real(section, variant(side, "Minimum Clearance"));
        if (!controlPoint || *controlPoint < 0 || !clearance) continue;
        const auto depth = real(section, variant(side, "Minimum Level Depth"));
        values[RehabKey::controlPoint + key] = *controlPoint;
        if (depth) values[RehabKey::levelDepth + key] = *depth;
        const bool isDepth = !depth && *clearance > 0; // older subassemblies have only the one
        values[(isDepth ? RehabKey::levelDepth : RehabKey::clearance) + key] = *clearance;
    }
    return values;
}

RehabValues getSlopeCorrections(const RvcSubassemblyData& section) {
    RehabValues values;
    for (int32_t i = 0; const std::string_view side : sides) {
        const int32_t key = i++;
        const auto ground = real(section, variant(side, "EG Slope"));
        const auto design = real(section, variant(side, "Design Cross Slope")); // as superelevated as the road
        const auto usual = design ? design : real(section, variant(side, "DefaultSlope", false));
        const auto tolerance = real(section, variant(side, "SlopeTolerance", false));
        const auto made = real(section, variant(side, corrected));
        if (!ground || !usual || !tolerance || !made) continue;
        if (isBeyond(std::abs(*ground - *usual), *tolerance)) {
            values[RehabKey::correction + 2 * key] = *usual - *ground;
            values[RehabKey::tolerance + 2 * key] = *tolerance;
        }
        if (isBeyond(std::abs(*made - *usual), 0)) {
            values[RehabKey::correctedSlope + key] = *made;
            values[RehabKey::defaultSlope + key] = *usual;
        }
    }
    return values;
}

std::optional<double> findRehabCrownElevation(const RvcRoadwayStateData& result) {
    std::optional<double> highest;
    for (const CxDbObjectId id : result.getSubassemblyIds()) {
        const RvcSubassemblyData* section = result.getSubassemblyData(id);
        const auto crown = section ? getCrownElevation(*section) : std::nullopt;
        if (!crown) continue;
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        if (subassembly && rehabTypeOf(*subassembly) >= Type::levelCrown) return crown;
        highest = std::max(highest.value_or(*crown), *crown);
    }
    return highest;
}

std::map<uint32_t, std::vector<std::string>> rehabBaselineNamesByRegion(CxDbObjectId id, uint32_t baseline) {
    std::map<uint32_t, std::vector<std::string>> found;
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    if (!corridor || baseline >= corridor->imp().baselines.size()) return found;
    const auto renews = [](CxDbObjectId each) {
        const auto subassembly = open<RvcDbSubassembly>(each, Access::read);
        return subassembly && isRehabSubassembly(*subassembly);
    };
    for (uint32_t index = 0; const CorridorRegion& region : corridor->imp().baselines[baseline].regions) {
        const uint32_t at = index++;
        const auto assembly = open<RvcDbAssembly>(region.assemblyId, Access::read);
        if (!region.shown || !assembly) continue;
        for (const auto& [name, subassemblies] : assembly->getAssemblyData().getSubassemblyIdsByBaseline())
            if (std::ranges::any_of(subassemblies, renews)) found[at].push_back(name);
    }
    return found;
}
