// Where targets lie, seen from a baseline.
//
// A subassembly that reaches for an object needs, at each station, the place where that object is met straight across
// the road. During a rebuild every answer is kept: many subassemblies ask the same.
#pragma once

#include "platform/alignments/section_line.h"
#include "platform/common/cache.h"
#include "platform/common/copy_on_write.h"
#include "platform/common/status.h"
#include "platform/framework/object_reference.h"
#include "platform/geometry/extents.h"

#include <memory>
#include <optional>
#include <set>
#include <span>
#include <vector>

class RvcDbAlignment;

/// A station at which a road has a cross-section.
struct RoadStation {
    CxDbObjectId alignment;
    double station = 0;
    RoadStretch road = {}; // of the alignment

    /// The line on which the cross-section stands. None: the alignment does not open, or does not reach there.
    std::optional<SectionLine> line() const;
    auto operator<=>(const RoadStation&) const = default;
};

struct TargetPoint {
    Crvx::ErrorStatus status = Crvx::eInvalidInput; // eOk: there is a point; eInvalidInput: the target is not met
    CxGePoint3d point;
    CxDbObjectId part = {}; // of a pipe network the part that was met
};

/// The place on a target that the cross-section of a station meets first, going out from an offset. Both sides count
/// unless one is asked for. Alignments have elevation 0.
TargetPoint closestPointOnTarget(const TesObjectReference& target, const RoadStation& at, double offset,
                                 AlignmentSide side = AlignmentSide::bothSides);
/// Finds the point as `closestPointOnTarget` does, and remembers it while a RvcGlobalCacheScope lives. A target that is
/// not met is looked for again.
TargetPoint closestPointOnTargetCached(const TesObjectReference& target, const RoadStation& at, double offset,
                                       AlignmentSide side = AlignmentSide::bothSides);

/// Asks about one side, and once more about the other when nothing lies on the first; the answer has a status.
template <class Question> auto onEitherSide(AlignmentSide side, Question question) {
    const auto answer = question(side);
    if (answer.status == Crvx::eOk || side == AlignmentSide::bothSides) return answer;
    return question(side == AlignmentSide::left ? AlignmentSide::right : AlignmentSide::left);
}
/// The place on a target straight across from a station: on the first side or, when it is not met there, on the other.
TargetPoint closestPointOnEitherSide(const TesObjectReference& target, const RoadStation& at, AlignmentSide first);

/// Two targets count as equally far away when their distances differ by less: where both meet, rounding would choose.
inline constexpr double sameTargetDistance = 1e-6;

// Questions to many targets at once. Targets that lie nowhere near the line across the baseline cost nothing.
/// The place in the list of the target that is met nearest to a place beside a baseline, or farthest from it; of
/// equally near ones the first. None when none is met.
std::optional<size_t> targetByDistance(const std::vector<TesObjectReference>& targets, const RoadStation& at,
                                       double offset, AlignmentSide side, bool farthest = false);
/// The places in the list of all targets that the line across the baseline may meet, ascending.
std::vector<size_t> targetsAcross(const std::vector<TesObjectReference>& targets, const RoadStation& at,
                                  AlignmentSide side = AlignmentSide::bothSides);

/// The places in the list of all targets that cross-sections may meet between the first and the last of some that
/// stand straight across a road.
std::set<size_t> targetsBetween(const std::vector<TesObjectReference>& targets,
                                std::span<const AlignmentFrame> sections);

/// Makes an alignment along feature lines, survey figures and polylines, which have no stations of their own, in no
/// drawing. Null for all others, alignments too.
std::shared_ptr<const RvcDbAlignment> getTemporaryAlignment(const TesObjectReference& target);

/// Stations along a baseline that belong to a list of targets, by how finely the targets are sampled. They are kept
/// like all that is found out about targets.
struct TargetStationsKey {
    std::shared_ptr<void> targets; // the list itself: nobody else has its address while the key lives
    CxDbObjectId baseline;
    uint32_t kinds = 0; // see StationKind
    double frequency = 0, midOrdinate = 0, besideEnds = 0;
    auto operator<=>(const TargetStationsKey&) const = default;
};
GenericRvcCache<TargetStationsKey, std::set<double>>& targetStations();

/// The derived objects among targets, with their signatures, see DerivedObject.
using TargetSignatures = std::map<CxDbObjectId, uint64_t>;
/// Finds the derived objects in a list. The answer is kept like all that is found out about targets: along a road
/// region after region aims at the same thousands of lines.
TargetSignatures derivedAmong(const CopyOnWrite<std::vector<TesObjectReference>>& targets);

/// Keeps what is found out about targets for the length of one rebuild. Scopes nest; the end of the last one forgets
/// everything.
class RvcGlobalCacheScope {
public:
    RvcGlobalCacheScope();
    ~RvcGlobalCacheScope();
    RvcGlobalCacheScope(const RvcGlobalCacheScope&) = delete;
    RvcGlobalCacheScope& operator=(const RvcGlobalCacheScope&) = delete;

private:
    struct Scopes;
    std::unique_ptr<Scopes> scopes_;
};
/// Forgets the targets between two passes of a rebuild, when they have changed in between.
void forgetTargets();

// ---- What only other modules call
struct TargetOffset {
    double offset = 0; // positive to the right
    CxGePoint2d place;
};
/// How far a target lies beside a baseline, on either side.
std::optional<TargetOffset> signedOffsetToTarget(const TesObjectReference& target, CxDbObjectId baseline,
                                                 double station, AlignmentSide side = AlignmentSide::bothSides);
