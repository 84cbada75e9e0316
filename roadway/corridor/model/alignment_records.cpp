// What a corridor keeps about stretches of the alignments that it runs along.

#include "platform/alignments/alignment.h"
#include "roadway/corridor/model/corridor.h"

#include <algorithm>

using namespace RvcGeUtils;
using Records = std::map<double, CorridorCorner, FuzzyLess>;

void CorridorCorner::fields(FieldList& file) {
    file.value(station);
    file.value(point);
    file.value(start);
    file.value(end);
    for (bool* flag : {&bendsSlopeOnly, &isLevelWithCorner, &isLeft})
        file.value(*flag);
}

void GivenCorner::fields(FieldList& file) {
    file.value(point);
    file.value(start);
    file.value(end);
    file.softPointer(alignmentId);
}

std::vector<CorridorCorner> RvcImpCorridor::findAlignmentRanges(CxDbObjectId alignment, double station, double above,
                                                                double below) const {
    const double t = CxGeContext::gTol.equalPoint;
    const bool isBounded = !fuzzyEqual(above, 0, t) || !fuzzyEqual(below, 0, t);
    const auto isWanted = [&](const Records::value_type& entry) {
        const CorridorCorner& record = entry.second;
        return fuzzyBetween(station, record.start, record.end, corridorTolerance) &&
               (!isBounded || (fuzzyLessThan(above, record.station, t) && fuzzyLessThan(record.station, below, t)));
    };
    std::vector<CorridorCorner> found;
    for (const StationRecords* all : {&stationRecords, &singleStationRecords}) {
        const auto records = all->find(alignment);
        if (records == all->end()) continue;
        const auto record = std::ranges::find_if(records->second, isWanted);
        if (record != records->second.end()) found.push_back(record->second);
    }
    return found;
}

void RvcImpCorridor::addAlignmentStationRecord(GivenCorner record) {
    const auto alignment = open<RvcDbAlignment>(record.alignmentId, Access::read);
    const auto fill = [&](GivenCorner& each) {
        if (!alignment) return;
        each.stations.clear();
        for (const GeometryStation& joint : alignment->geometryStations(each.start, each.end))
            each.stations.push_back(joint.station);
    };
    const auto isCovered = [&](double station) {
        return std::ranges::any_of(
            record.stations, [&](double other) { return fuzzyEqual(station, other, CxGeContext::gTol.equalPoint); });
    };
    fill(record);
    if (record.stations.empty()) return;
    std::erase_if(pointRecords, [&](GivenCorner& each) {
        if (each.alignmentId != record.alignmentId) return false;
        if (each.stations.empty()) fill(each);
        return !each.stations.empty() && std::ranges::all_of(each.stations, isCovered);
    });
    pointRecords.push_back(std::move(record));
}

void RvcImpCorridor::clearAlignmentStationRecords() { pointRecords.clear(); }

void removeFlaggedRecords(RvcDbCorridor& corridor, std::span<const uint32_t> flags) {
    corridor.assertWriteEnabled();
    std::vector<GivenCorner>& records = corridor.imp().pointRecords;
    for (size_t i = std::min(flags.size(), records.size()); i-- > 0;)
        if (flags[i] == 1) records.erase(records.begin() + static_cast<ptrdiff_t>(i));
}
