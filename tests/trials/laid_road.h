// The ground that a road covers by its stored cross-sections, found without any of the ways in which people measure it.
#pragma once

#include "roadway/corridor/model/corridor.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// The strips that links with a code lay from each cross-section to the next one. Where the number of such links
/// changes on the way, the road is known beside both cross-sections only.
class LaidRoad {
public:
    LaidRoad(const RvcDbCorridor& corridor, std::string_view code);

    /// What lies at a place in plan, within 2 mm.
    struct Layer {
        double low, high;         // the elevations that it may have there
        bool isSure = false;      // it lies there for certain, and not only nearby
        bool isOnSection = false; // the place lies on a cross-section
        bool endsHere = false;    // that is the later one of its two, and none of the link's ends is here
        bool isInSeam = false;    // behind that end, where a surface climbs to the next region
    };
    struct Answer {
        std::vector<Layer> layers;
        bool isUnknown = false; // there may be more
    };
    Answer at(const CxGePoint2d& place) const;
    /// Whether a place lies between the two ends of a cross-section, be it where its links leave a gap, or on the way
    /// to those of the next one.
    bool isBetweenEnds(const CxGePoint2d& place) const;

    /// Whether strips lie over each other, as those of a hairpin may. No surface shows both.
    bool liesOverItself() const;
    /// Whether anything lies over the strips at a place, be it in another part of them: triangles of a surface lean
    /// from one to the other there. Links that are no breaklines are only points, and triangles also pass over a long
    /// one that lies beside such a place.
    bool liesOverItselfAround(const CxGePoint2d& place, bool areBreaklines) const;

private:
    struct Link {
        CxGePoint3d from, to;
    };
    struct Strip {
        Link before, behind;
        CxGePoint2d low, high;     // of the box around it
        bool beginsRegion = false; // the cross-section at the border is that of the region before
        double drift = 0;          // how far its sides may move aside for each unit that the road goes on
        bool isThin = false;       // it lies along a cross-section behind or before which the road changes
    };
    /// The links of a cross-section by the line along which they stand, and their subassembly.
    using Row = std::map<std::pair<uint32_t, CxDbObjectId>, std::vector<Link>>;
    struct Section {
        double station = 0;
        Row links;
        std::map<Row::key_type, uint32_t> pointCounts; // of those with such links
        std::map<uint32_t, CxGeVector3d> ways;         // in which the lines run
        /// The places of all points along each line, and where subassemblies hang that have none.
        std::map<uint32_t, std::vector<CxGePoint3d>> places;
    };
    static bool areAlike(const Section& a, const Section& b);
    /// The links of a neighbouring cross-section to which the road may lead from one: that in its place, all of the
    /// subassembly when their number changes, and where it draws nothing any of the road, on which it ends; or the
    /// places of its points, where a user has removed such links.
    static std::vector<Link> continuationOf(const Section& next, const Row::key_type& key, size_t place, size_t count);
    /// Whether the road comes to a link of a cross-section on one side and leaves it on the other. Beside a sharp
    /// corner it may turn back there, or lie on both sides.
    static bool isPassed(const std::vector<Section>& sections, size_t number, const Row::key_type& key, size_t place);
    void lay(const Section& before, const Section& behind, bool beginsRegion);
    /// Adds strips as wide as `way` along the links of a section behind or before which the road changes.
    void thicken(const Section& section, const Section& next, double way);
    /// From one end to the other of what a cross-section has along a line. None: it has nothing there.
    static std::optional<Link> wholeOf(const Section& section, uint32_t line);
    /// The length of the longest link of the strips at a place.
    double widthAt(const CxGePoint2d& place) const;
    static bool doOverlap(const Strip& a, const Strip& b);
    /// Whether another strip that does not go on from a strip has a corner on it with another elevation: a surface
    /// climbs between them. Where two legs of a road part, cross-sections of both may end in one place.
    static bool meetsAtStep(const Strip& strip, const Strip& other);
    static Strip strip(const Link& before, const Link& behind);
    static std::optional<Layer> layerOf(const Strip& strip, const CxGePoint2d& place);
    static std::optional<Layer> layerOf(const Link& onSection, const CxGePoint2d& place);

    std::vector<Strip> strips_;
    std::vector<Link> sections_; // on which a line shows the road for certain; at a border those of the region before
    std::vector<Strip> wholes_;  // from one end to the other of each cross-section and the next one, along each line
    std::vector<std::vector<CxGePoint2d>> unknown_;
    std::vector<Strip> changing_; // between whole cross-sections, where the number of links changes on the way
};
