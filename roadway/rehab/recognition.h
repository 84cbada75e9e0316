// Corridors that renew old pavements: which of their subassemblies do that, and what these found.
//
// Six subassemblies of the stock library lay, mill or level an overlay. Each reports the slope of the existing ground
// and the slope that it makes of it, for one lane or for both sides of a crown. Names of parameters come in three
// variants: "Corrected Cross Slope", "Left Corrected Cross Slope", "Right Corrected Cross Slope".
#pragma once

#include "platform/host/db/object_id.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

class RvcDbSubassembly;
class RvcRoadwayStateData;
class RvcSubassemblyData;

enum class RvcRehabSubassemblyType : uint32_t {
    none = 0,
    level = 1, // one lane on one side
    mill = 2,
    millAndLevel = 3,
    levelCrown = 4, // both sides
    millCrown = 5,
    millAndLevelCrown = 6,
};
RvcRehabSubassemblyType rehabTypeOf(const RvcDbSubassembly& subassembly);
inline bool isRehabSubassembly(const RvcDbSubassembly& subassembly) {
    return rehabTypeOf(subassembly) != RvcRehabSubassemblyType::none;
}

/// Lists, for each shown region of a baseline that renews a pavement, the baselines of its assembly that do so; "" is
/// the main one.
std::map<uint32_t, std::vector<std::string>> rehabBaselineNamesByRegion(CxDbObjectId corridor, uint32_t baseline);

// ---- What only other modules call
/// The break of the corrected cross slopes between two lanes, or across the crown when both are the same section; none
/// when the sections do not tell.
std::optional<double> getCrossSlopeBreak(const RvcSubassemblyData& section, const RvcSubassemblyData& other);
/// The change of the corrected cross slope per unit of length since an earlier section of the same subassembly; `left`
/// chooses the side of a crown. None: one of them does not tell, or the other is not earlier.
std::optional<double> getCrossSlopeChangeRate(const RvcSubassemblyData& section, const RvcSubassemblyData& earlier,
                                              bool left);

/// Values by number, as the commands of the product ask for them: each key holds for the plain variant, the next ones
/// for left and right.
using RehabValues = std::map<int32_t, double>;
namespace RehabKey {
// Keys of getLevelingParameters
constexpr int32_t controlPoint = 0, levelDepth = 3, clearance = 6;
// Keys of getSlopeCorrections; the first two alternate
constexpr int32_t correction = 0, tolerance = 1, correctedSlope = 6, defaultSlope = 9;
} // namespace RehabKey
RehabValues getLevelingParameters(const RvcSubassemblyData& section);
/// Collects the slopes that are off: existing ground beyond the tolerance, and a slope not corrected to the default.
RehabValues getSlopeCorrections(const RvcSubassemblyData& section);

/// The elevation of a crown that renews a pavement, else the highest crown of all subassemblies; none without a crown.
std::optional<double> findRehabCrownElevation(const RvcRoadwayStateData& result);
