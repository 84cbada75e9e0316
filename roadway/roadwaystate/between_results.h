// The cross-section between two results.
#pragma once

#include "roadway/roadwaystate/roadway_state_data.h"

#include <functional>
#include <map>
#include <span>
#include <utility>
#include <vector>

/// What one or several subassemblies have drawn for a cross-section.
struct DrawnSection {
    using Locate = std::function<CxGePoint3d(const RvcSubassemblyPointData&)>;

    /// What one has drawn that hangs at a place in the assembly; `locate` gives the places of points.
    DrawnSection(const RvcSubassemblyData& drawn, const CxGeVector3d& place, const Locate& locate);
    /// The same with places that are known: of its points, and of where it hangs.
    DrawnSection(const RvcSubassemblyData& drawn, const CxGeVector3d& place, const CxGePoint3d& origin,
                 CxGePoint3dArray points);
    void add(const DrawnSection& other);
    /// Divides the links that a user has split in another cross-section of the same subassembly, and in this one not,
    /// where they are divided there. New points and links come last.
    void divideLike(const DrawnSection& other);

    RvcSubassemblyData data;      // from where the first subassembly hangs
    CxGeVector3d place;           // of that in the assembly
    CxGePoint3dArray points;      // the places of its points, in the assembly or in the drawing
    CxGePoint3dArray origins;     // where the subassemblies hang, like the points
    std::vector<uint32_t> owners; // of the points, by their places among the origins
};

/// Which of two cross-sections have something of a subassembly.
struct DrawnWhere {
    std::pair<uint32_t, uint32_t> group; // of the assembly; any numbers
    bool before = false, behind = false;
};
/// Puts subassemblies together that take turns: of a group one draws before and another one behind, like the slopes of
/// a cut and of a fill. They go on as each other. All others stay alone. Gives their places in the list.
std::vector<std::vector<size_t>> findTurns(std::span<const DrawnWhere> subassemblies);

/// What a subassembly has drawn at a station, and its group.
struct DrawnPart {
    uint32_t group;
    DrawnSection section;
};
/// A subassembly, and the line of the road along which it stands.
using SubassemblyOnLine = std::pair<uint32_t, CxDbObjectId>;
/// Finds the subassemblies that two neighbouring stations have, those together that take turns. `Part` is a DrawnPart.
template <class Part>
std::vector<std::vector<SubassemblyOnLine>> findTurns(const std::map<SubassemblyOnLine, Part>& before,
                                                      const std::map<SubassemblyOnLine, Part>& behind) {
    std::vector<SubassemblyOnLine> inBoth;
    std::vector<DrawnWhere> where;
    for (const auto& [subassembly, part] : behind)
        if (const auto there = before.find(subassembly); there != before.end()) {
            inBoth.push_back(subassembly);
            where.push_back({{subassembly.first, part.group},
                             there->second.section.data.pointCount() > 0,
                             part.section.data.pointCount() > 0});
        }
    std::vector<std::vector<SubassemblyOnLine>> all;
    for (const std::vector<size_t>& together : findTurns(where)) {
        std::vector<SubassemblyOnLine>& found = all.emplace_back();
        for (const size_t each : together)
            found.push_back(inBoth[each]);
    }
    return all;
}

/// What of a cross-section goes on as what of a neighbouring one of the same subassemblies. Cross-sections in between,
/// surfaces, cuts of solids, and areas of links go by this.
///
/// Points, links and shapes go on as those with the same codes, in their order and so that they move least. A link
/// between the same points is the same one, whatever its codes are.
struct SectionPairs {
    /// The partner of each element of one kind; `noIndex`: it has none.
    struct Partners {
        Partners(size_t here, size_t there) : ofHere(here, noIndex), ofThere(there, noIndex) {}
        /// Makes two elements partners, unless one of them has a partner already.
        void join(uint32_t here, uint32_t there);

        std::vector<uint32_t> ofHere, ofThere;
    };

    SectionPairs(const RvcSubassemblyData& here, const RvcSubassemblyData& there);
    /// Whether two cross-sections differ only in where their points lie: then all elements keep their numbers.
    static bool areAlike(const RvcSubassemblyData& here, const RvcSubassemblyData& there);

    Partners points, links, shapes;

private:
    bool joinsSamePoints(const RvcSubassemblyLinkData& link, const RvcSubassemblyLinkData& other) const;
    void joinLooseEnds(const RvcSubassemblyData& here, const RvcSubassemblyData& there);
};

/// The places that the points of a cross-section have in another one of the same subassemblies: those of their
/// partners. One that a user has added to a link lies on the way between its ends; what else the other one lacks comes
/// out of the point from which a link leads there, or out of the place at which the subassembly hangs.
CxGePoint3dArray placesInOther(const DrawnSection& here, const DrawnSection& there,
                               const std::vector<uint32_t>& partners);

/// What becomes of points, links and shapes that only one of two results has.
enum class LooseParts {
    end,    // they end at their result, as solids and areas do
    shrink, // they get smaller until the other result has nothing of them, as surfaces do
};

/// The cross-section between two results that follow each other; `share` is the part of the way to the second one. Each
/// point lies on the straight line between its places in the assembly at both.
///
/// What goes on as what is said by `SectionPairs`. The points carry no station.
RvcRoadwayStateData betweenResults(RvcRoadwayStateData before, RvcRoadwayStateData behind, double share,
                                   LooseParts loose);
