/*
 * Gathers the stored results of a baseline into one list sorted by station and hands out their
 * cross-sections one by one, with what it takes to place their points in the drawing. The
 * constructors fill stations_, layouts_ and lines_; nextStation then moves the lines to a station,
 * and nextSection draws on nextResult and nextMissing. Stations point to results that the regions
 * or the caller own, so those must stay in place during the walk. includeMissing and stayNear
 * belong before the first nextStation, as they change the lists that it runs over.
 */
#include "roadway/corridor/model/section_walk.h"

#include "platform/alignments/line_beside.h"
#include "platform/geometry/measure.h"
#include "platform/geometry/plan_box.h"

#include <algorithm>
#include <cmath>
#include <numeric>

// ---- Placement

SectionPlacement::SectionPlacement(const CorridorBaseline& baseline, CxDbObjectId ownAlignment)
    : main_(open<RvcDbAlignment>(baseline.alignmentId, Access::read)),
      own_(open<RvcDbAlignment>(ownAlignment, Access::read)) {
    // With an own alignment the profile stays unset until setOwnProfile; without one the profile
    // of the baseline is kept for good.
    if (own_)
        beside_ = baseline.lineBeside(*own_);
    else
        profile_ = open<RvcDbVAlignment>(baseline.profileId, Access::read);
}

// The elevation is looked up again at once, because regions that meet at a station may bring
// different profiles after moveTo has run.
void SectionPlacement::setOwnProfile(CxDbObjectId profile) {
    if (!own_ || ownProfileId_ == profile) return;
    ownProfileId_ = profile;
    profile_ = open<RvcDbVAlignment>(profile, Access::read);
    findElevation();
}

// Clears isPlaced_ first, so that each early return leaves the line unplaced; station_ and line_
// then still hold the values of an earlier station.
void SectionPlacement::moveTo(double station) {
    isPlaced_ = false;
    if (!main_) return;
    std::optional<double> reached = station;
    std::optional<SectionLine> line;
    if (own_) {
        // Translates the station of the baseline into that of the own alignment, which is also the
        // one at which the own profile is read.
        reached = beside_->at(station);
        if (reached) line = SectionLine::at(own_->curve(), *reached);
    } else if (const auto frame = main_->frameAt(station)) // the results themselves are bent at corners
        line = SectionLine::across(*frame, station);
    if (!line) return;
    isPlaced_ = true;
    station_ = *reached;
    line_ = *line;
    findElevation();
}

// The elevation counts from the profile. A bent side may bring a fixed elevation instead, and then
// the profile must not be added.
CxGePoint3d SectionPlacement::at(double offset, double elevation, const RvcSectionSideTransforms* bends) const {
    auto [point, level] = line_.placeAt(offset);
    point.z = elevation;
    if (const auto moved = bends ? bends->moved(point, offset, line_.centre().inPlan()) : std::nullopt) {
        point = moved->point;
        if (moved->hasFixedElevation) return point;
    }
    // The level is the station whose profile height counts at this offset. Comparing exactly is
    // enough: any other value only costs a lookup by the same function.
    point.z += level == station_ ? elevation_ : levelOf(profile_.get(), level);
    return point;
}

// ---- What there is

static std::vector<uint32_t> allRegionsOf(const CorridorBaseline& baseline) {
    std::vector<uint32_t> all(baseline.regions.size());
    std::iota(all.begin(), all.end(), 0);
    return all;
}

SectionWalk::SectionWalk(const CorridorBaseline& baseline) : SectionWalk(baseline, allRegionsOf(baseline)) {}

SectionWalk::SectionWalk(const CorridorBaseline& baseline, const std::vector<uint32_t>& regions) : baseline_(baseline) {
    // Holds the spans of all regions, even of those left out, since region numbers index it here
    // and in findBorders.
    const std::vector<StationSpan> spans = baseline_.regionSpans();
    std::vector<StationSpan> covered;
    for (const uint32_t i : regions) {
        const auto& region = baseline_.regions[i];
        if (!baseline_.showsResultsOf(region)) continue;
        covered.push_back(spans[i]);
        for (const auto& [station, result] : region.stationData())
            addStation(i, station, result);
    }
    mergeStationRanges(covered);
    // Each gap between covered stretches gets one station without a result, in its middle: spans 0
    // to 100 and 140 to 200 give one at 120.
    for (size_t i = 1; i < covered.size(); ++i)
        stations_.push_back({.station = std::midpoint(covered[i - 1].end, covered[i].start)});
    sortStations();
    findBorders(spans);
}

// Neither marks borders nor adds stations in gaps, so a seam has no effect here. The tolerance
// widens the span at both ends, to keep results that lie on its limits but for rounding.
SectionWalk::SectionWalk(const CorridorBaseline& baseline, uint32_t region, const StationSpan& span,
                         const Results& further)
    : baseline_(baseline) {
    for (const Results* results : {&baseline.regions[region].stationData(), &further})
        for (auto each = results->lower_bound(span.start - corridorTolerance);
             each != results->end() && each->first - span.end <= corridorTolerance; ++each)
            addStation(region, each->first, each->second);
    sortStations();
}

void SectionWalk::addStation(uint32_t region, double station, const RvcRoadwayStateData& result) {
    stations_.push_back({.station = station, .result = &result, .region = region, .layout = layoutOf(region, result)});
}

void SectionWalk::sortStations() {
    std::ranges::stable_sort(stations_, {}, &Station::station);
    numberGroups();
}

// Puts results at one station in the order in which their regions start. If one region runs from 0
// to 100 and the next from 100 to 200, the results at 100 come in that order, and the second is
// behind the border if startOwners gives its start to another region.
void SectionWalk::findBorders(const std::vector<StationSpan>& spans) {
    const auto startOf = [&](const Station& station) { return spans[station.region].start; };
    const std::vector<uint32_t> owners = baseline_.startOwners();
    for (size_t first = 0, end = 0; first < stations_.size(); first = end) {
        end = endOfStation(first);
        if (end - first == 1) continue;
        const std::span<Station> here(stations_.data() + first, end - first);
        std::ranges::stable_sort(here, {}, startOf);
        for (Station& each : here)
            each.isBehindBorder = owners[each.region] != each.region &&
                                  RvcGeUtils::fuzzyEqual(startOf(each), each.station, corridorTolerance);
    }
}

// Measures from the first result, not from neighbour to neighbour, so that a chain of close
// stations cannot stretch a group beyond the tolerance.
size_t SectionWalk::endOfStation(size_t first) const {
    size_t end = first + 1;
    while (end < stations_.size() && stations_[end].station - stations_[first].station <= corridorTolerance)
        ++end;
    return end;
}

// Searches backwards and stops at another region, which suffices because the constructors add the
// results of a region in one go. Results that a layout serves share it.
uint32_t SectionWalk::layoutOf(uint32_t region, const RvcRoadwayStateData& result) {
    for (size_t i = layouts_.size(); i-- > 0 && layouts_[i].region == region;)
        if (layouts_[i].sections.serves(result)) return static_cast<uint32_t>(i);
    addLayout(region, result.getAssemblyData());
    return static_cast<uint32_t>(layouts_.size() - 1);
}

// Fills lines, beside and profiles in step: place 0 is the main baseline, and the offset baselines
// follow in the order of the assembly. nextSection indexes them with the baseline number of a
// member. The first layout also makes the main line lines_[0], on which nextResult relies for the
// direction of the seam.
void SectionWalk::addLayout(uint32_t region, const RvcAssemblyData& assembly) {
    Layout layout{region, SectionLayout(assembly), {}, {}, {}, {}};
    const RvcAssemblyBaseline& main = assembly.getMainBaseline();
    layout.lines.push_back(lineOf({true, baseline_.alignmentId, main.guid}));
    layout.beside.emplace_back();
    layout.profiles.emplace_back();
    const std::vector<OffsetBaseline>& known = baseline_.regions[region].offsetBaselines;
    for (const RvcAssemblyBaseline& offset : assembly.offsetBaselines()) {
        const auto found = std::ranges::find(known, offset.guid, &OffsetBaseline::key);
        const auto [alignment, profile] = found == known.end()
                                              ? std::pair<CxDbObjectId, CxDbObjectId>()
                                              : std::pair(found->offsetAlignmentId, found->offsetProfileId);
        // An offset baseline without a key gets no line, and nextSection passes over its sections.
        const uint32_t line = offset.guid.isNull() ? noLine : lineOf({false, alignment, offset.guid});
        const bool isBeside = line != noLine && !lines_[line].placement.hasOwnAlignment();
        layout.lines.push_back(line);
        layout.profiles.push_back(profile);
        // Without an own alignment the line follows the main one, so both offsets add up: 2 and 10
        // put it 12 beside. With one, sections are measured from there and nothing is added.
        layout.beside.push_back(isBeside
                                    ? CxGeVector3d{0, main.offset + offset.offset, main.elevation + offset.elevation}
                                    : CxGeVector3d());
    }
    layouts_.push_back(std::move(layout));
}

// Regions with the same owner share a line. Indices stay good as lines_ grows, but pointers to its
// elements may not.
uint32_t SectionWalk::lineOf(const FeatureLineOwner& owner) {
    for (uint32_t i = 0; i < lines_.size(); ++i)
        if (lines_[i].owner.isSameAs(owner)) return i;
    const CxDbObjectId own = owner.isMain ? CxDbObjectId() : owner.alignmentId;
    lines_.push_back({owner, SectionPlacement(baseline_, own)});
    return static_cast<uint32_t>(lines_.size() - 1);
}

// The map sorts by name, so groups B, A and C get 1, 0 and 2. A new layout may bring a name that
// shifts the others, hence all layouts are numbered again.
void SectionWalk::numberGroups() {
    std::map<std::string_view, uint32_t> numbers;
    for (const Layout& layout : layouts_)
        for (const auto& member : layout.sections.members())
            numbers[*member.group];
    uint32_t next = 0;
    for (auto& [name, number] : numbers)
        number = next++;
    for (Layout& layout : layouts_) {
        layout.groups.clear();
        for (const auto& member : layout.sections.members())
            layout.groups.push_back(numbers[*member.group]);
    }
}

void SectionWalk::includeMissing() {
    withMissing_ = true;
    // A removed subassembly is no member any more, but of the structure at other stations; each of these may lack one.
    std::map<uint32_t, std::vector<RvcAssemblyData>> structures; // by region
    // Collected before any layout is added, since addLayout appends to the list that this loop
    // reads.
    for (const Layout& layout : layouts_)
        structures[layout.region].push_back(layout.sections.assembly());
    for (auto& [region, all] : structures) {
        // Starts from the structure with the most subassemblies and adds what only the others
        // have.
        RvcAssemblyData whole = *std::ranges::max_element(
            all, {}, [](const RvcAssemblyData& each) { return each.getSubassemblyIds().size(); });
        for (const RvcAssemblyData& each : all)
            whole.addMissing(each);
        addLayout(region, whole);
    }
    numberGroups();
}

// ---- The walk

void SectionWalk::stayNear(const StationSpan& stretch) {
    size_t first = 0, end = 0;
    for (size_t next = 0; next < stations_.size(); next = end) {
        const double station = stations_[next].station;
        if (station < stretch.start - corridorTolerance) first = next;
        end = endOfStation(next);
        if (station > stretch.end + corridorTolerance) break;
    }
    stations_ = {stations_.begin() + first, stations_.begin() + end};
}

// Drops whatever the caller left unread at the last station. isAtMissing_ starts as true so that
// nextMissing waits until there is a result.
bool SectionWalk::nextStation() {
    next_ = end_;
    sections_ = {};
    isAtMissing_ = true;
    if (next_ == stations_.size()) return false;
    end_ = endOfStation(next_);
    const double station = stations_[next_].station;
    for (Line& line : lines_)
        line.placement.moveTo(station);
    placed_.result = 0;
    return true;
}

bool SectionWalk::nextResult() {
    while (next_ < end_ && !stations_[next_].result)
        ++next_;
    if (next_ == end_) return false;
    const Station& station = stations_[next_++];
    isAtMissing_ = false;
    layout_ = station.layout;
    Layout& layout = layouts_[layout_];
    // Must follow moveTo, and be done for each result: two regions may share an own alignment but
    // not its profile.
    for (size_t i = 0; i < layout.lines.size(); ++i)
        if (layout.lines[i] != noLine) lines_[layout.lines[i]].placement.setOwnProfile(layout.profiles[i]);
    sections_ = layout.sections.place(*station.result);
    // The border lasts through all later stations of its region, because locationOf compares their
    // ends with it.
    if (placed_.region != station.region) placed_.border = {};
    placed_.region = station.region;
    placed_.isBehindBorder = station.isBehindBorder;
    // Keeps displaced sections from passing the next station: with a seam of 0.5 and 0.6 to go,
    // they move by 0.3.
    const double room = end_ < stations_.size() ? stations_[end_].station - station.station : PlanBox::nowhere;
    placed_.seam = lines_[0].placement.direction() * (station.isBehindBorder ? std::min(seam_, room / 2) : 0);
    if (station.isBehindBorder && seam_ > 0) placed_.border = {placed_.seam, station.result->sectionPlacement()};
    ++placed_.result;
    return true;
}

// The exchange lets each result through once. nextResult has already stepped on, so the present
// result is at next_ - 1.
bool SectionWalk::nextMissing() {
    if (!withMissing_ || std::exchange(isAtMissing_, true)) return false;
    const Station& station = stations_[next_ - 1];
    const auto isWhole = [&](const Layout& layout) { return layout.region == station.region; };
    const auto whole = std::ranges::find_if(layouts_.rbegin(), layouts_.rend(), isWhole); // see `includeMissing`
    // Turns the reverse position into an index: the second last of 5 layouts has a distance of 4
    // to the end, which gives 3.
    layout_ = static_cast<uint32_t>(layouts_.rend() - whole) - 1;
    sections_ = layouts_[layout_].sections.place(*station.result);
    return true;
}

/// Whether a cross-section consists of places. A damaged drawing may have others in it.
static bool canStand(const PlacedSection& section) {
    // Absolute values cannot cancel out, and a coordinate that is infinite or not a number carries
    // through to the sum, so one check covers all points.
    double reach = std::abs(section.origin.y) + std::abs(section.origin.z);
    for (const PlacedSection::Point& point : section.data->points())
        reach += std::abs(point.y) + std::abs(point.z); // x takes no part in the place
    return areMeasures({reach});
}

// Finishes the sections at hand, then the missing ones of the same result, before it turns to the
// next result.
const PlacedSection* SectionWalk::nextSection() {
    while (!sections_.empty() || nextMissing() || nextResult()) {
        if (sections_.empty()) continue;
        const SectionLayout::Section& section = sections_.front();
        sections_ = sections_.subspan(1);
        const Station& station = stations_[next_ - 1];
        const Layout& layout = layouts_[layout_];
        const auto& member = layout.sections.members()[section.member];
        placed_.line = layout.lines[member.baseline];
        static const RvcSubassemblyData nothing;
        // In the normal pass a member without data is skipped. In the pass for missing ones it is
        // the other way round: members with data have been given already, and the rest get the
        // shared empty data.
        placed_.data = !isAtMissing_ ? section.data : section.data ? nullptr : &nothing;
        if (!placed_.data || placed_.line == noLine || !lines_[placed_.line].placement.isPlaced()) continue;
        placed_.usesRunParams = station.result->has(RvcRoadwayStateData::usesRunParams);
        placed_.subassembly = member.id;
        placed_.group = layout.groups[section.member];
        // An empty section has no offset of its own and takes that of its group, or 0.
        const double lift = section.data ? section.data->elevationOffset()
                                         : station.result->elevationOffsetOfGroup(*member.group).value_or(0);
        placed_.origin = {0, section.offset, section.elevation + lift};
        placed_.beside = layout.beside[member.baseline];
        placed_.placement = &lines_[placed_.line].placement;
        // Bends apply only along the main alignment; on an own one, locationOf does without them.
        placed_.bends = lines_[placed_.line].placement.hasOwnAlignment() ? nullptr : station.result->sectionPlacement();
        if (canStand(placed_)) return &placed_;
    }
    return nullptr;
}
