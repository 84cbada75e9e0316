// Where the parts of a road can turn about an axis of their own, and what stands against it.
#include "platform/host/db/text.h"
#include "platform/settings/units.h"
#include "roadway/assembly/assembly_drawing.h"
#include "roadway/common/texts.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

namespace {

// A place in the drawing, kept with its subassembly so that the parents of that can be looked up
// for the notes.
struct TurningPoint {
    CxDbObjectId subassembly;
    CxGePoint3d place;
};

/// What the subassemblies of a group that can turn say together.
struct TurningGroup {
    TurningPoint left, right;
    std::optional<TurningPoint> crown; // where both sides of the road meet
};

using Subassemblies = std::set<CxDbObjectId>;

/// Finds where a group can turn; nothing: nowhere. Subassemblies that say they never can are added to `unsupported`.
std::optional<TurningGroup> turningGroup(const CxDbObjectIdArray& members, Subassemblies& unsupported) {
    std::vector<TurningPoint> points, crowns;
    for (const CxDbObjectId id : members) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        if (!subassembly) continue;
        // Tested first, so a subassembly that has both parameters on counts as unsupported and
        // adds no points.
        if (subassembly->isParamOn(RvcDbSubassembly::seAorUnsupportedName)) {
            unsupported.insert(id);
            continue;
        }
        if (!subassembly->isParamOn(RvcDbSubassembly::seAorSupportedName)) continue;
        const std::optional<CxGeMatrix3d> placement = subassembly->getPlacement(true);
        if (!placement) continue;
        for (const auto& point : subassembly->subassemblyData().points())
            points.push_back({id, *placement * point.position()});
        const auto crown = subassembly->getIntParam(RvcDbSubassembly::seAorCrownPointName);
        // Without the parameter, -1 becomes 4294967295 as an unsigned index, far beyond the points
        // of a section, so no crown is added.
        if (const auto* point = subassembly->point(static_cast<uint32_t>(crown.value_or(-1))))
            crowns.push_back({id, *placement * point->position()});
    }
    // Has to come before the search for the ends, which reads the iterators it finds; for an empty
    // list they would point past the end.
    if (points.empty()) return {};
    const auto toTheLeft = [](const TurningPoint& a, const TurningPoint& b) { return a.place.x < b.place.x; };
    TurningGroup group{*std::ranges::min_element(points, toTheLeft), *std::ranges::max_element(points, toTheLeft), {}};
    const double tolerance = CxGeContext::gTol.equalPoint;
    // Exactly two crown points have to meet in plan, within the tolerance and whatever their
    // heights. One alone, or three at the same place, make no crown.
    if (crowns.size() == 2 && crowns[0].place.planDistanceTo(crowns[1].place) <= tolerance) group.crown = crowns[0];
    return group;
}

// What stands against turning
constexpr ResourceText hasOffsets{1482}, isUnsupported{1484}, crownNeedsGroups{1496}, crownNeedsType{1497},
    planarNeedsGroups{1500}, dividedNeedsCrown{1501}, crownedNeedsGroups{1502};
using Notes = std::vector<ResourceText>;

Notes notesOnGroup(const RvcDbAssembly& assembly, const TurningGroup& group, const Subassemblies& unsupported) {
    // The set holds unsupported subassemblies of all groups, so a parent in another group is
    // noticed too.
    const auto hangsFromUnsupported = [&](const TurningPoint& point) {
        return std::ranges::any_of(assembly.getParentChain(point.subassembly),
                                   [&](CxDbObjectId parent) { return unsupported.contains(parent); });
    };
    Notes notes;
    // Concerns the whole assembly, so the note appears on each group that can turn.
    if (!assembly.getAssemblyData().offsetBaselines().empty()) notes.push_back(hasOffsets);
    if (hangsFromUnsupported(group.left) || hangsFromUnsupported(group.right) ||
        (group.crown && hangsFromUnsupported(*group.crown)))
        notes.push_back(isUnsupported);
    return notes;
}

/// The notes that stand at a crown, beside those on its group.
Notes notesOnCrown(AssemblyType type, size_t groups) {
    Notes notes;
    // The two conditions are independent, so a crown may carry both notes.
    if (groups == 1) notes.push_back(crownNeedsGroups);
    if (type != AssemblyType::dividedCrowned) notes.push_back(crownNeedsType);
    return notes;
}

Notes notesOnAssembly(AssemblyType type, size_t groups, bool hasCrown) {
    // Gives one note at most. For dividedCrowned the number of groups goes first: with one group
    // the missing crown is not mentioned, with two or more it is.
    if (type == AssemblyType::dividedPlanar && groups == 1) return {planarNeedsGroups};
    if (type == AssemblyType::dividedCrowned && groups == 1) return {crownedNeedsGroups};
    if (type == AssemblyType::dividedCrowned && groups > 1 && !hasCrown) return {dividedNeedsCrown};
    return {};
}

// Draws flags of one size on one stream. The side is 1 for a flag that points right and -1 for one
// that points left; 0 puts the notes on the pole itself.
class Flags {
public:
    Flags(TesStreamCxGi& out, double height, double textHeight) : out_(out), height_(height), textHeight_(textHeight) {}

    void draw(const CxGePoint3d& foot, int side) const {
        // With height 3 the flag is 2 wide: the line goes from the foot up to 3, out to the tip at
        // (1.5, 2) and back to the pole at 1. The last point lies on the pole, so the line need
        // not be closed.
        const CxGeVector3d up{0, height_, 0}, tip{side * length, height_ - width() / 2, 0};
        const CxGePoint3d outline[] = {foot, foot + up, foot + tip, foot + up - CxGeVector3d{0, width(), 0}};
        out_.polyline(outline);
    }

    /// Writes notes in the middle of a flag. Nothing without notes.
    void write(const CxGePoint3d& foot, int side, const Notes& notes) const {
        writeAt(foot + CxGeVector3d{side * length / 2, height_ - width() / 2, 0}, notes);
    }
    void writeAt(const CxGePoint3d& centre, const Notes& notes) const {
        constexpr ResourceText title{1483};
        // Without this the title would stand there alone.
        if (notes.empty()) return;
        CxDbMText label;
        label.contents = resourceText(title);
        for (const ResourceText& note : notes)
            label.contents += "\n" + resourceText(note);
        label.location = centre;
        label.attachment = 5; // its middle
        label.textHeight = textHeight_;
        // Tied to the text height, so that lines break at the same words at each size: a height of
        // 0.25 gives a width of 5.
        label.width = 20 * textHeight_;
        out_.text(label);
    }

private:
    static constexpr double length = 1.5;
    double width() const { return height_ * 2 / 3; }

    TesStreamCxGi& out_;
    double height_, textHeight_;
};

} // namespace

void drawAxesOfRotation(TesStreamCxGi& out, const RvcDbAssembly& assembly, double markerSize) {
    Subassemblies unsupported;
    std::vector<TurningGroup> groups;
    const std::vector<std::string> names = assembly.getGroupNames();
    // All groups are gone through before any notes are made, because each may add to `unsupported`
    // and the notes on every group read the full set. Groups that cannot turn are left out.
    for (const std::string& name : names)
        if (const auto group = turningGroup(assembly.getGroupSubassemblyIds(name), unsupported))
            groups.push_back(*group);

    const AssemblyType type = assembly.assemblyType();
    const Flags flags(out, markerSize / 2, drawingLength(assembly.database(), 0.075, 0.25));
    const TraitsScope ofFlags(out);
    out.traits.trueColor = CxCmColor::index(2);
    for (const TurningGroup& group : groups) {
        Notes notes = notesOnGroup(assembly, group, unsupported);
        // The left end gets a flag to the right and the right end one to the left, so both point
        // into the group.
        for (const auto& [end, side] : {std::pair(group.left, 1), {group.right, -1}}) {
            flags.draw(end.place, side);
            flags.write(end.place, side, notes);
        }
        if (!group.crown) continue;
        // Two flags share one foot here, and their notes are written once, between them.
        for (const int side : {1, -1})
            flags.draw(group.crown->place, side);
        // Added only after the notes at both ends are written, so these stand at the crown alone.
        // The count is that of all group names, including groups that cannot turn.
        std::ranges::copy(notesOnCrown(type, names.size()), std::back_inserter(notes));
        flags.write(group.crown->place, 0, notes);
    }
    const bool hasCrown =
        std::ranges::any_of(groups, [](const TurningGroup& group) { return group.crown.has_value(); });
    flags.writeAt(assembly.location() + CxGeVector3d{0, markerSize / 4, 0},
                  notesOnAssembly(type, names.size(), hasCrown));
}
