// All cross-sections of a baseline in their places in the drawing.
#pragma once

#include "platform/alignments/alignment.h"
#include "platform/alignments/section_line.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/feature_lines.h"
#include "roadway/corridor/model/section_layout.h"

/// Where the cross-sections of one assembly baseline stand, at one station after the other.
class SectionPlacement {
public:
    /// Places cross-sections along an alignment of their own if there is one, else along that of the baseline.
    explicit SectionPlacement(const CorridorBaseline& baseline, CxDbObjectId ownAlignment = {});

    bool hasOwnAlignment() const { return static_cast<bool>(own_); }
    /// Sets the profile along the own alignment; each region may have another one there.
    void setOwnProfile(CxDbObjectId profile);
    /// Moves to a station of the baseline. Where the alignment does not reach nothing is placed.
    void moveTo(double station);
    bool isPlaced() const { return isPlaced_; }
    /// The station on the alignment along which the cross-sections stand.
    double station() const { return station_; }
    /// The direction in which the alignment runs.
    const CxGeVector3d& direction() const { return line_.direction(); }
    CxGePoint3d at(double offset, double elevation, const RvcSectionSideTransforms* bends) const;

private:
    void findElevation() { elevation_ = levelOf(profile_.get(), station_); }

    Opened<RvcDbAlignment> main_, own_;
    std::shared_ptr<const LineBeside> beside_; // how the own alignment runs beside the main one
    CxDbObjectId ownProfileId_;
    Opened<RvcDbVAlignment> profile_;
    bool isPlaced_ = false;
    double station_ = 0, elevation_ = 0;
    SectionLine line_;
};

/// The cross-section with which a region begins behind another one, see SectionWalk::setSeam.
struct BorderSection {
    CxGeVector3d seam;                               // how far it stands behind the border, in the drawing
    const RvcSectionSideTransforms* bends = nullptr; // null: it stands straight across the road

    /// Whether one of its sides was bent to end in a place.
    bool endsAt(const CxGePoint3d& place) const {
        constexpr double exactly = 1e-6;
        const auto isThere = [&](const auto& side) { return side && side->point.planDistanceTo(place) < exactly; };
        return bends && (isThere(bends->left) || isThere(bends->right));
    }
};

/// What one subassembly drew at one station.
struct PlacedSection {
    using Point = RvcSubassemblyPointData;

    const RvcSubassemblyData* data = nullptr;
    CxDbObjectId subassembly;
    uint32_t line = 0;  // see SectionWalk::lines
    uint32_t group = 0; // of the assembly, in the order of the names of all groups
    uint32_t region = 0;
    uint32_t result = 0;         // counts the results at the station
    bool isBehindBorder = false; // its region begins at this station, where another one ends
    bool usesRunParams = true;   // see RvcRoadwayStateData

    /// The offset of a point from the baseline of the assembly, positive to the right.
    double offsetOf(const Point& point) const { return origin.y + point.y; }
    /// The offset of a point from the alignment.
    double alignmentOffsetOf(const Point& point) const { return offsetOf(point) + beside.y; }
    CxGePoint3d locationOf(const Point& point) const {
        const CxGePoint3d place = placement->at(alignmentOffsetOf(point), origin.z + point.z + beside.z, bends);
        return place + (bends && border.endsAt(place) ? border.seam : seam);
    }

    CxGeVector3d origin, beside; // in the assembly; from the alignment to the baseline of the assembly
    CxGeVector3d seam;           // in the drawing, see SectionWalk::setSeam
    BorderSection border;        // with which its region has begun; only where the walk has a seam
    const SectionPlacement* placement = nullptr;
    const RvcSectionSideTransforms* bends = nullptr;
};

/// Goes through the results of all regions, station by station, without copying any.
///
///     for (SectionWalk walk(baseline); walk.nextStation();)
///         while (const PlacedSection* section = walk.nextSection())
///
/// Where two regions meet, the results of the one that ends come before those of the one that begins, in whatever order
/// the regions are listed. Between regions that do not meet is a single station without sections. Regions without
/// results, or with hidden ones (see CorridorBaseline::showsResultsOf), count as if they were not there.
class SectionWalk {
public:
    using Results = StationMap::StationData;

    explicit SectionWalk(const CorridorBaseline& baseline);
    /// Goes only through some regions, in rising order, as if there were no others.
    SectionWalk(const CorridorBaseline& baseline, const std::vector<uint32_t>& regions);
    /// Goes through the results of one region, hidden or not, in a span; and through further ones not stored there.
    SectionWalk(const CorridorBaseline& baseline, uint32_t region, const StationSpan& span = everywhere,
                const Results& further = {});

    /// An assembly baseline along the whole baseline of the corridor.
    struct Line {
        FeatureLineOwner owner;
        SectionPlacement placement;

        /// Whether its cross-sections stand where they belong: not when they have lost an alignment of their own.
        bool isInPlace() const { return owner.isMain || owner.alignmentId.isNull() || placement.hasOwnAlignment(); }
    };
    /// All assembly baselines that the walk will meet.
    const std::vector<Line>& lines() const { return lines_; }
    /// Counts all stations; where two regions meet there are two.
    size_t resultCount() const { return stations_.size(); }
    /// Places what is behind a border this far behind it along the road, so that it does not lie on what ends there; or
    /// half the way to the next station, where that is less. Cross-sections of the region that end in one place with
    /// the one at the border, as all do inside a tight bend, still do.
    void setSeam(double width) { seam_ = width; }

    /// Gives an empty cross-section where a subassembly has drawn none, or a user has removed it: at the place where it
    /// hangs at other stations. These come last.
    void includeMissing();

    /// Leaves out all stations but those in a stretch, the last one before it and the first one behind it. Call it
    /// before the walk.
    void stayNear(const StationSpan& stretch);

    bool nextStation();
    double station() const { return stations_[end_ - 1].station; }
    /// Gives the next cross-section at the station; null: there is none left. Good until the next call.
    const PlacedSection* nextSection();

private:
    static constexpr uint32_t noLine = 0xFFFFFFFF;
    /// A structure as a region applied it.
    struct Layout {
        uint32_t region = 0;
        SectionLayout sections;
        std::vector<uint32_t> lines;        // of the baselines of the structure
        std::vector<CxGeVector3d> beside;   // how far they lie from the alignment
        std::vector<CxDbObjectId> profiles; // along alignments of their own
        std::vector<uint32_t> groups;       // of the members
    };
    /// One result of one region.
    struct Station {
        double station = 0;
        const RvcRoadwayStateData* result = nullptr; // null: there is no region
        uint32_t region = 0, layout = 0;
        bool isBehindBorder = false;
    };

    void addStation(uint32_t region, double station, const RvcRoadwayStateData& result);
    void sortStations();
    void findBorders(const std::vector<StationSpan>& spans);
    /// The place behind the last result that counts to the same station.
    size_t endOfStation(size_t first) const;
    uint32_t layoutOf(uint32_t region, const RvcRoadwayStateData& result);
    void addLayout(uint32_t region, const RvcAssemblyData& assembly);
    uint32_t lineOf(const FeatureLineOwner& owner);
    void numberGroups();
    bool nextResult();
    /// Goes on to the places of those subassemblies that have drawn nothing for the present result.
    bool nextMissing();

    const CorridorBaseline& baseline_;
    std::vector<Station> stations_;
    std::vector<Layout> layouts_;
    std::vector<Line> lines_;
    double seam_ = 0;
    bool withMissing_ = false, isAtMissing_ = false;
    size_t next_ = 0, end_ = 0;                        // the results at the present station that are left
    uint32_t layout_ = 0;                              // by which the present result is placed
    std::span<const SectionLayout::Section> sections_; // of the present result that are left
    PlacedSection placed_;
};
