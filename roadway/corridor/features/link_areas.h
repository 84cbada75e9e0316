// The areas that links with certain codes sweep along a region: drawings hatch them, pay items measure them.
//
//     LinkCodeAreas areas(codes);
//     for (SectionWalk walk(baseline, region); walk.nextStation();) {
//         while (const PlacedSection* section = walk.nextSection())
//             areas.addSection(*section);
//         for (const LinkCodeArea& area : areas.endStation()) ...
//     }
//     for (const LinkCodeArea& area : areas.endRegion()) ...
#pragma once

#include "platform/geometry/strip.h"
#include "roadway/corridor/model/section_walk.h"
#include "roadway/sections/code_test.h"

#include <functional>

/// One link of a cross-section.
struct SectionLink {
    /// The point of a link that lies outermost on a side; of equal ones the first.
    struct End {
        double offset = 0, elevation = 0; // from the baseline of the assembly
        CxGePoint3d place;                // in the drawing
    };

    uint32_t line = 0;  // see SectionWalk::lines
    double station = 0; // on the alignment along which the cross-section stands
    CxDbObjectId subassembly;
    uint32_t index = 0;
    CodeList codes;
    End left, right; // the least and the greatest offset
    PlanVector way;  // in which the road runs
    const RvcSubassemblyData* section = nullptr;
    bool usesRunParams = true;
    uint32_t area = 0; // 0: it has none yet

    /// Whether a link comes before another one: from left to right; links above each other from below.
    static bool comesBefore(const SectionLink& a, const SectionLink& b);
};

struct SectionLinkPair {
    SectionLink *from = nullptr, *to = nullptr;
    std::string_view code; // the first of these codes that both have
};
/// Finds which links of a cross-section go on as which of the next one, from left to right. Both
/// lists are sorted, and belong to the same baseline of their assemblies.
///
/// Links go on as those with a common code, from the baseline outwards on each side; one that has no partner is passed
/// over, not two in a row. `bySubassembly`: a link goes on as itself, unless the sections are those of different
/// assemblies.
std::vector<SectionLinkPair> pairSectionLinks(std::span<SectionLink> from, std::span<SectionLink> to,
                                              const std::set<std::string>& codes, bool bySubassembly);

struct LinkCodeArea : Strip {
    std::string code;
    StationSpan span; // from its first link to its last
    // The subassembly with whose link the area was found, and what that drew there; good as long as the results
    CxDbObjectId subassembly;
    const RvcSubassemblyData* section = nullptr;
    bool usesRunParams = true; // see RvcRoadwayStateData
};

class LinkCodeAreas {
public:
    /// The settings of the drawing say whether areas may cross the baseline; without one they are those of the working
    /// drawing.
    explicit LinkCodeAreas(std::set<std::string> codes, CxDbDatabase* drawing = nullptr);

    /// Adds what one subassembly drew at the present station.
    void addSection(const PlacedSection& section);
    /// The part of the way between two stations that counts, in shares of it.
    struct Part {
        double start, end;
    };
    /// Ends a station, up to which areas run straight on from the one before. Gives those that do not reach it, in the
    /// order in which they began.
    std::vector<LinkCodeArea> endStation(const Part& part = {0, 1});
    /// Ends the region; its last station need not have ended. Gives all other areas.
    std::vector<LinkCodeArea> endRegion();

private:
    void extend(const SectionLinkPair& pair, const Part& part);

    CodeTest isMeant_;
    const bool bySubassembly_;
    std::vector<SectionLink> from_, to_;
    std::map<uint32_t, LinkCodeArea> areas_; // that may go on
    std::set<uint32_t> extended_;            // at this station
    uint32_t next_ = 1;
};

/// Visits the link areas of all regions that are shown. False: the visitor wanted no more.
bool visitLinkAreas(const CorridorBaseline& baseline, const std::set<std::string>& codes,
                    const std::function<bool(const LinkCodeArea&)>& visit);
