#include "roadway/corridor/features/line_build.h"

#include "platform/land/alignment.h"
#include "platform/land/profile.h"
#include "roadway/corridor/features/section_layout.h"

#include <algorithm>
#include <memory>
#include <unordered_map>

namespace {

using Baseline = RvcImpCorridor::BASELINE;
using Region = RvcImpCorridor::ASSEMBLY_INFO;
using Lines = RvcImpCorridor::BASELINE_FEATURE_LINES;

/// Where the cross-sections of one assembly baseline stand in the drawing.
class Placement {
public:
    /// Along an alignment of their own if there is one, else along that of the baseline.
    Placement(const Baseline& baseline, CxDbObjectId ownAlignment = {}, CxDbObjectId ownProfile = {})
        : main_(open<RvcDbAlignment>(baseline.alignmentId, Access::read)),
          own_(open<RvcDbAlignment>(ownAlignment, Access::read)),
          profile_(open<RvcDbVAlignment>(own_ ? ownProfile : baseline.profileId, Access::read)) {}

    bool hasOwnAlignment() const { return static_cast<bool>(own_); }

    /// False: nothing can stand there.
    bool moveTo(double station) {
        isPlaced_ = false;
        if (!main_) return false;
        const auto reached = own_ ? main_->stationOn(*own_, station) : station;
        const auto frame = reached ? (own_ ? own_ : main_)->frameAt(*reached) : std::nullopt;
        if (!frame) return false;
        station_ = *reached;
        frame_ = *frame;
        elevation_ = profile_ ? profile_->elevationAt(station_).value_or(0) : 0;
        return isPlaced_ = true;
    }
    bool isPlaced() const { return isPlaced_; }
    double station() const { return station_; }

    CxGePoint3d at(double offset, double elevation, const RvcSectionSideTransforms* bends) const {
        CxGePoint3d point = RvcDbAlignment::offsetPoint(frame_, offset);
        point.z = elevation;
        if (const auto moved = bends ? bends->moved(point, offset) : std::nullopt) {
            point = moved->point;
            if (moved->hasFixedElevation) return point;
        }
        point.z += elevation_;
        return point;
    }

private:
    Opened<RvcDbAlignment> main_, own_;
    Opened<RvcDbVAlignment> profile_;
    bool isPlaced_ = false;
    double station_ = 0, elevation_ = 0;
    AlignmentFrame frame_;
};

/// One assembly baseline along the whole corridor baseline.
struct Strand {
    struct Track {
        LineFormer former;
        std::vector<CodedPoint> points;         // at the present station
        bool hasLeft = false, hasRight = false; // from the region before, where two regions meet
    };
    FeatureLineOwner owner;
    Placement placement;
    std::vector<Track> tracks; // one for each code
};

/// One result of one region.
struct Station {
    double station = 0;
    const RvcRoadwayStateData* result = nullptr; // null: the region is hidden
    uint32_t region = 0, layout = 0;
    bool continuesRegion = false; // the region before has a section here too
};

class Build {
public:
    Build(const Baseline& baseline, const std::vector<std::string>& codes, const LineRules& rules)
        : baseline_(baseline),
          codes_(codes),
          rules_(rules) {
        for (uint32_t i = 0; i < codes_.size(); ++i)
            codeNumbers_[codes_[i]] = i;
        listStations();
        numberGroups();
    }

    std::vector<Lines> run() {
        for (auto first = stations_.begin(); first != stations_.end();) {
            const auto last = std::find_if(first, stations_.end(), [&](const Station& each) {
                return each.station - first->station > corridorTolerance;
            });
            for (const auto& strand : strands_)
                strand->placement.moveTo(first->station);
            for (; first != last; ++first)
                if (first->result) collect(*first);
            goOn();
        }
        return takeLines();
    }

private:
    /// A structure as a region applied it.
    struct Layout {
        uint32_t region = 0;
        SectionLayout sections;
        std::vector<Strand*> strands;     // by the baselines of the structure; null: its points make no lines
        std::vector<CxGeVector3d> shifts; // of its further baselines
        std::vector<uint32_t> groups;     // by member
    };

    void listStations() {
        const std::vector<RegionRange> ranges = baseline_.regionRanges();
        for (uint32_t i = 0; i < baseline_.regions.size(); ++i) {
            const Region& region = baseline_.regions[i];
            const bool counts = region.shown || baseline_.buildState != BuildState::upToDate;
            for (const auto& [station, result] : region.stationData()) {
                Station& each = stations_.emplace_back(station, nullptr, i);
                if (!counts) continue;
                each.result = &result;
                each.layout = layoutOf(i, result);
                each.continuesRegion =
                    !ranges[i].includesStart && std::abs(station - ranges[i].start) <= corridorTolerance;
            }
        }
        std::ranges::stable_sort(stations_, {}, &Station::station);
    }

    uint32_t layoutOf(uint32_t region, const RvcRoadwayStateData& result) {
        for (size_t i = layouts_.size(); i-- > 0 && layouts_[i].region == region;)
            if (layouts_[i].sections.serves(result)) return static_cast<uint32_t>(i);
        addLayout(region, result.getAssemblyData());
        return static_cast<uint32_t>(layouts_.size() - 1);
    }

    void addLayout(uint32_t region, const RvcAssemblyData& assembly) {
        Layout& layout = layouts_.emplace_back(region, SectionLayout(assembly));
        const RvcAssemblyBaseline& main = assembly.getMainBaseline();
        layout.strands.push_back(strandOf({true, baseline_.alignmentId, main.guid}, {}));
        layout.shifts.emplace_back();
        for (const RvcAssemblyBaseline& offset : assembly.offsetBaselines()) {
            layout.strands.push_back(strandOfOffset(baseline_.regions[region], offset));
            layout.shifts.push_back({0, main.offset + offset.offset, main.elevation + offset.elevation});
        }
    }

    Strand* strandOfOffset(const Region& region, const RvcAssemblyBaseline& offset) {
        FeatureLineOwner owner{false, {}, offset.guid};
        CxDbObjectId profile;
        if (const auto* known = region.assemblyData.findOffsetBaseline(offset.name)) {
            if (known->guid.isNull()) return nullptr;
            const auto line =
                std::ranges::find(region.offsetBaselines, known->guid, &RvcImpCorridor::OFFSET_BASELINE_INFO::key);
            if (line != region.offsetBaselines.end()) {
                owner.alignmentId = line->offsetAlignmentId;
                profile = line->offsetProfileId;
            }
        }
        return strandOf(owner, profile);
    }

    Strand* strandOf(const FeatureLineOwner& owner, CxDbObjectId profile) {
        for (const auto& strand : strands_)
            if (strand->owner.isSameAs(owner)) return strand.get();
        Placement placement(baseline_, owner.isMain ? CxDbObjectId() : owner.alignmentId, profile);
        strands_.push_back(std::make_unique<Strand>(owner, std::move(placement)));
        strands_.back()->tracks.resize(codes_.size());
        return strands_.back().get();
    }

    void numberGroups() {
        std::map<std::string_view, uint32_t> numbers;
        for (const Layout& layout : layouts_)
            for (const auto& member : layout.sections.members())
                numbers[*member.group];
        uint32_t next = 0;
        for (auto& [name, number] : numbers)
            number = next++;
        for (Layout& layout : layouts_)
            for (const auto& member : layout.sections.members())
                layout.groups.push_back(numbers[*member.group]);
    }

    void collect(const Station& station) {
        noteOtherRegion(station.continuesRegion);
        Layout& layout = layouts_[station.layout];
        const CxDbObjectId assembly = baseline_.regions[station.region].assemblyId;
        for (const SectionLayout::Section& section : layout.sections.place(*station.result)) {
            const auto& member = layout.sections.members()[section.member];
            Strand* strand = layout.strands[member.baseline];
            if (!section.data || !strand || !strand->placement.isPlaced()) continue;
            const bool isShifted = !strand->owner.isMain && !strand->placement.hasOwnAlignment();
            Collected from{.strand = *strand,
                           .section = section,
                           .shift = isShifted ? layout.shifts[member.baseline] : CxGeVector3d(),
                           .bends = strand->owner.isMain ? station.result->sectionPlacement() : nullptr};
            from.point.group = layout.groups[section.member];
            from.point.subassembly = member.id;
            from.point.assembly = assembly;
            for (const RvcSubassemblyPointData& point : section.data->points())
                if (!point.codes.empty()) collect(from, point);
        }
    }

    /// One cross-section, and what its points have in common.
    struct Collected {
        Strand& strand;
        const SectionLayout::Section& section;
        CxGeVector3d shift; // from the alignment that it is placed along
        const RvcSectionSideTransforms* bends;
        CodedPoint point = {};
    };

    void collect(Collected& from, const RvcSubassemblyPointData& source) {
        const std::vector<uint32_t>& codes = numbersOf(source.codes);
        if (codes.empty()) return;
        const double offset = from.section.offset + source.y;
        const double elevation = from.section.elevation + source.z + from.section.data->elevationOffset();
        CodedPoint& point = from.point;
        point.isCentred = std::abs(offset) <= CxGeContext::gTol.equalPoint;
        point.isLeft = point.isCentred ? isMostlyLeft(from.section) : offset < 0;
        point.offset = offset + from.shift.y;
        point.location = from.strand.placement.at(point.offset, elevation + from.shift.z, from.bends);
        for (const uint32_t code : codes)
            add(from.strand.tracks[code], point);
    }

    static void add(Strand::Track& track, const CodedPoint& point) {
        if (point.isLeft ? track.hasLeft : track.hasRight) return;
        const auto isThere = [&](const CodedPoint& other) {
            return other.isLeft == point.isLeft &&
                   RvcGeUtils::fuzzyEqual(other.offset, point.offset, CxGeContext::gTol.equalPoint) &&
                   RvcGeUtils::fuzzyEqual(other.location.z, point.location.z, CxGeContext::gTol.equalPoint);
        };
        if (std::ranges::none_of(track.points, isThere)) track.points.push_back(point);
    }

    /// On which side a point on the baseline counts.
    static bool isMostlyLeft(const SectionLayout::Section& section) {
        const double tolerance = CxGeContext::gTol.equalPoint;
        int balance = 0;
        for (const RvcSubassemblyPointData& point : section.data->points()) {
            const double offset = section.offset + point.y;
            balance += (offset > tolerance) - (offset < -tolerance);
        }
        return balance < 0;
    }

    /// Where a region continues the one before, that one's points count: the same code on the same side is left out.
    void noteOtherRegion(bool isThere) {
        if (!isThere && !hasOtherRegion_) return;
        hasOtherRegion_ = isThere;
        for (const auto& strand : strands_)
            for (Strand::Track& track : strand->tracks) {
                track.hasLeft = isThere && std::ranges::any_of(track.points, &CodedPoint::isLeft);
                track.hasRight = isThere && !std::ranges::all_of(track.points, &CodedPoint::isLeft);
            }
    }

    const std::vector<uint32_t>& numbersOf(const CodeList& codes) {
        const auto [known, isNew] = numbersOfLists_.try_emplace(codes);
        if (isNew)
            for (const std::string& code : codes)
                if (const auto number = codeNumbers_.find(code); number != codeNumbers_.end())
                    known->second.push_back(number->second);
        return known->second;
    }

    void goOn() {
        for (const auto& strand : strands_)
            for (Strand::Track& track : strand->tracks)
                if (!track.points.empty() || !track.former.hasEnded())
                    track.former.addSection(strand->placement.station(), track.points, rules_);
    }

    std::vector<Lines> takeLines() {
        std::vector<Lines> all;
        for (const auto& strand : strands_) {
            Lines lines{strand->owner, {}};
            for (uint32_t i = 0; i < codes_.size(); ++i)
                if (LineFormer& former = strand->tracks[i].former; former.hasLines())
                    lines.linesByCode[codes_[i]] = former.takeLines();
            if (!lines.linesByCode.empty()) all.push_back(std::move(lines));
        }
        return all;
    }

    const Baseline& baseline_;
    const std::vector<std::string>& codes_;
    LineRules rules_;
    std::unordered_map<std::string_view, uint32_t> codeNumbers_;
    std::unordered_map<CodeList, std::vector<uint32_t>> numbersOfLists_;
    std::vector<Station> stations_;
    std::vector<Layout> layouts_;
    std::vector<std::unique_ptr<Strand>> strands_;
    bool hasOtherRegion_ = false;
};

} // namespace

std::vector<Lines> buildFeatureLines(const Baseline& baseline, const std::vector<std::string>& codes,
                                     const LineRules& rules) {
    return codes.empty() ? std::vector<Lines>() : Build(baseline, codes, rules).run();
}
