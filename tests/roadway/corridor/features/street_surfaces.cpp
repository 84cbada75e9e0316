// The surfaces of a street have the elevations of its cross-sections.
#include "platform/host/db/database.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/section_walk.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "sample/corridor.h"
#include "sample/host_program.h"

#include <gtest/gtest.h>

namespace {

using LinkMerge = RvcImpCorridor::LinkMerge;

constexpr double seam = 0.001; // what begins at a border stands this far behind it
constexpr double step = 0.001; // and a step is this wide

/// A link in its place: from one end to the other.
struct PlacedLink {
    CxGePoint3d from, to;
    double length() const { return from.planDistanceTo(to); }
    CxGePoint3d at(double distance) const { return from + (to - from) * (distance / length()); }
    std::optional<double> elevationAt(const CxGePoint3d& place) const {
        const PlanVector along = (to.inPlan() - from.inPlan()) * (1 / length()), way = place.inPlan() - from.inPlan();
        const double distance = along.dot(way);
        if (std::abs(along.cross(way)) > 1e-6 || distance < 0 || distance > length()) return {};
        return at(distance).z;
    }
};

/// Compares a surface with the links of one cross-section after the other.
class Comparison {
public:
    Comparison(const CorridorSurface& definition, const RvcSurfaceTin& surface)
        : definition_(definition),
          surface_(surface) {}

    void compare(const CorridorBaseline& baseline) {
        SectionWalk walk(baseline);
        walk.setSeam(seam);
        while (walk.nextStation()) {
            uint32_t result = 0;
            while (const PlacedSection* section = walk.nextSection()) {
                if (std::exchange(result, section->result) != section->result) compareRow(walk.station());
                collect(*section);
            }
            compareRow(walk.station());
        }
    }
    size_t places = 0, wrongPlaces = 0;
    double worst = 0, worstStation = 0;

private:
    void collect(const PlacedSection& section) {
        for (const RvcSubassemblyLinkData& link : section.data->links()) {
            if (!std::ranges::any_of(link.codes, [&](auto code) { return definition_.linkCodes.contains(code); }))
                continue;
            for (size_t i = 1; i < link.pointIndices.size(); ++i) {
                const auto place = [&](size_t end) {
                    return section.locationOf(*section.data->point(link.pointIndices[end]));
                };
                links_.push_back({place(i - 1), place(i)});
            }
        }
    }

    void compareRow(double station) {
        std::erase_if(links_, [](const PlacedLink& link) { return link.length() < 3 * step; });
        for (const PlacedLink& link : links_)
            for (const double share : {0.0, 0.1, 0.35, 0.5, 0.8, 1.0}) {
                const CxGePoint3d place = link.at(std::lerp(1.1 * step, link.length() - 1.1 * step, share));
                const auto wanted = elevationAt(place);
                if (!wanted) continue;
                ++places;
                const double off = std::abs(surface_.elevationAt(place).value_or(-1000) - *wanted);
                wrongPlaces += off > 1e-5;
                if (off > worst) worst = off, worstStation = station;
            }
        links_.clear();
    }

    /// The elevation of the links at a place. None: several lie there, and the surface does not say which it takes.
    std::optional<double> elevationAt(const CxGePoint3d& place) const {
        double low = place.z, high = place.z;
        for (const PlacedLink& link : links_) {
            low = std::min(low, link.elevationAt(place).value_or(low));
            high = std::max(high, link.elevationAt(place).value_or(high));
        }
        if (definition_.linkMergeMode == LinkMerge::upperEnvelope) return high;
        if (definition_.linkMergeMode == LinkMerge::lowerEnvelope) return low;
        return high - low < 1e-6 ? std::optional(low) : std::nullopt;
    }

    const CorridorSurface& definition_;
    const RvcSurfaceTin& surface_;
    std::vector<PlacedLink> links_;
};

/// Open country goes over into a village street: ditches, gutters, curbs, sidewalks, and a border between them.
TEST(StreetSurfaces, AreTheSectionsWhateverWayTheRoadRuns) {
    useProgramFolder();
    const LoadedModule module;
    const struct {
        SamplePlace place;
        bool isListedBackwards;
    } roads[] = {{{{0, 0}, 0}, false}, {{{4'512'345.678, 5'398'765.432}, 0.7}, false}, {{{-3210.1, 77.7}, 4}, true}};
    for (const auto& [place, isListedBackwards] : roads) {
        CxDbDatabase drawing;
        const WorkingDatabase working(&drawing);
        const SampleCorridor sample = addSampleCorridor(drawing, place);
        const auto corridor = open<RvcDbCorridor>(sample.corridor, Access::write);
        CorridorBaseline& baseline = corridor->imp().baselines[0];
        if (isListedBackwards) std::swap(baseline.regions[0], baseline.regions[1]);
        ASSERT_EQ(corridor->rebuildAll(false), Crvx::eOk);
        for (const std::string code : {"Top", "Datum"})
            for (const auto merge : {LinkMerge::none, LinkMerge::upperEnvelope, LinkMerge::lowerEnvelope})
                for (const bool hasLines : {false, true}) {
                    CorridorSurface definition{.linkCodes = {{code, true}}};
                    definition.linkMergeMode = merge;
                    if (hasLines)
                        definition.featureLineCodes = code == "Top"
                                                          ? corridor->imp().surfaceDefinitions[0].featureLineCodes
                                                          : CorridorSurface::Codes{{"Bottom_Curb", true}};
                    const RvcSurfaceTin surface = corridor->imp().buildSurfaceIntoTin(definition, RvcSurfaceTin());
                    Comparison comparison(definition, surface);
                    comparison.compare(baseline);
                    EXPECT_GT(comparison.places, 1000u);
                    EXPECT_EQ(comparison.wrongPlaces, 0u)
                        << "of " << comparison.places << ", by up to " << comparison.worst << " at station "
                        << comparison.worstStation << ": " << code << ", merged in way " << static_cast<int>(merge)
                        << (hasLines ? ", with feature lines" : "") << ", direction " << place.direction;
                }
    }
}

} // namespace
