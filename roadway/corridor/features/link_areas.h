// The areas that links with certain codes sweep along a region: drawings hatch them, pay items measure them.
//
//     LinkCodeAreas areas(codes);
//     SectionWalk walk(baseline, region);
//     walk.includeMissing();
//     while (walk.nextStation()) {
//         while (const PlacedSection* section = walk.nextSection())
//             areas.addSection(*section);
//         for (const LinkCodeArea& area : areas.endStation()) ...
//     }
//     for (const LinkCodeArea& area : areas.endRegion()) ...
#pragma once

#include "platform/geometry/strip.h"
#include "roadway/corridor/model/section_walk.h"
#include "roadway/roadwaystate/between_results.h"
#include "roadway/sections/code_test.h"

#include <functional>

struct LinkCodeArea : Strip {
    std::string code;
    StationSpan span; // from its first link to its last
    // The subassembly with whose link the area was found, and what that drew there; good as long as the results
    CxDbObjectId subassembly;
    const RvcSubassemblyData* section = nullptr;
    bool usesRunParams = true; // see RvcRoadwayStateData
};

/// Follows links from station to station. What goes on as what is said by `SectionPairs`. Where a cross-section has
/// more links than its neighbour, the further ones grow out of what lies there, so that no ground is left out. What
/// only one cross-section has of a subassembly ends there, unless another one takes its place.
class LinkCodeAreas {
public:
    explicit LinkCodeAreas(std::set<std::string> codes) : isMeant_(std::move(codes)) {}

    /// Adds what one subassembly drew at the present station; the walk has to include missing ones.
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
    /// What a subassembly has drawn at a station.
    struct Drawn {
        PlacedSection placed;
        double station = 0; // on the alignment along which it stands
        PlanVector way;     // in which that runs
        CxGePoint3d hangsAt;
        CxGeVector3d across;         // how far a straight cross-section leads while the offset grows by 1
        CxGePoint3dArray points;     // the places in one that may be bent; few are
        std::vector<uint32_t> areas; // that reach each link; 0: none does

        CxGePoint3d placeOf(uint32_t point) const {
            if (!points.empty()) return points[point];
            const PlacedSection::Point& at = placed.data->points()[point];
            return hangsAt + across * at.y + CxGeVector3d{0, 0, at.z};
        }
    };
    /// All that is drawn at a station. Later stations use its memory again.
    struct Station {
        std::vector<Drawn> known;
        size_t count = 0;

        Drawn& add() { return count < known.size() ? known[count++] : (++count, known.emplace_back()); }
        std::span<Drawn> drawn() { return std::span(known).first(count); }
    };
    struct Changed;
    struct Side;
    struct Swept;
    struct Way;

    /// Finds out what links sweep from the station before to the present one.
    std::vector<Swept> sweep();
    void addAlike(Drawn& before, Drawn& now, std::vector<Swept>& all);
    void addChanged(const Side& before, const Side& now, std::vector<Swept>& all);
    std::optional<Swept> sweptBy(const Way& way, uint32_t link);
    void extend(const Swept& swept, const Part& part);
    const std::string* firstMeant(const CodeList& codes, const CodeList* others = nullptr) const;

    CodeTest isMeant_;
    Station before_, now_;
    struct Growing {
        LinkCodeArea area;
        bool reachesStation = false; // the present one
    };
    std::map<uint32_t, Growing> areas_;
    uint32_t next_ = 1;
};

/// Visits the link areas of all regions that are shown. False: the visitor wanted no more.
bool visitLinkAreas(const CorridorBaseline& baseline, const std::set<std::string>& codes,
                    const std::function<bool(const LinkCodeArea&)>& visit);
