// Tells whether two corridors are defined and built alike.

#include "platform/alignments/alignment.h"
#include "platform/common/signature.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/model/accessors.h"

namespace {

class Digest {
public:
    void add(const RvcImpCorridor& corridor) {
        addNumber(static_cast<uint32_t>(corridor.stationReferenceKind));
        addNumber(corridor.optionWord);
        addNumber(corridor.optionFlagA);
        addEach(corridor.baselines, [&](const CorridorBaseline& baseline) { add(baseline); });
    }
    uint64_t value() const { return signature_.value(); }

private:
    void addNumber(uint32_t number) { signature_.add(static_cast<int32_t>(number)); }
    void add(uint32_t number) { addNumber(number); }
    void add(double number) { signature_.add(number); }
    template <class List, class Add> void addEach(const List& list, Add add) {
        signature_.addCount(static_cast<uint32_t>(list.size()));
        for (const auto& each : list)
            add(each);
    }
    void add(const AddedStations& stations) {
        addEach(stations, [&](const AddedStation& each) {
            signature_.add(each.station);
            signature_.add(each.description);
        });
    }

    void add(const CorridorBaseline& baseline) {
        signature_.add(baseline.name);
        add(baseline.addedStations.stations());
        const auto alignment = open<RvcDbAlignment>(baseline.alignmentId, Access::read);
        addEach(baseline.regions, [&](const CorridorRegion& region) {
            const StationSpan span = region.stations.range.on(alignment.get());
            addLines(baseline.alignmentId, baseline.profileId, span);
            for (const OffsetBaseline& offset : region.offsetBaselines)
                addLines(offset.offsetAlignmentId, offset.offsetProfileId, everywhere);
            add(region);
        });
    }

    /// Adds the course of a line. Cross-sections are stored as they lie beside it: it gives their places.
    void addLines(CxDbObjectId alignmentId, CxDbObjectId profileId, const StationSpan& span) {
        if (const auto alignment = open<RvcDbAlignment>(alignmentId, Access::read))
            addFingerprint(alignment->fingerprint(span.start, span.end));
        if (const auto profile = open<RvcDbVAlignment>(profileId, Access::read))
            addFingerprint(profile->fingerprint(span.start, span.end));
    }
    void addFingerprint(uint64_t fingerprint) {
        signature_.addCount(static_cast<uint32_t>(fingerprint));
        signature_.addCount(static_cast<uint32_t>(fingerprint >> 32));
    }

    void add(const CorridorRegion& region) {
        const RegionStations& stations = region.stations;
        signature_.add(region.name);
        for (const RegionSetting& setting : regionSettings())
            std::visit([&](auto member) { add(stations.*member); }, setting.member);
        signature_.add(stations.range.start());
        addNumber(stations.range.followsStart);
        signature_.add(stations.range.end());
        addNumber(stations.range.followsEnd);
        addEach(region.stationData(), [&](const auto& entry) {
            signature_.add(entry.first);
            addEach(entry.second.records(), [&](const auto& record) { add(record.second); });
        });
    }

    void add(const RvcSubassemblyData& section) {
        addNumber(section.flags());
        addEach(section.points(), [&](const RvcSubassemblyPointData& point) {
            addElement(point);
            signature_.add(point.position());
        });
        addEach(section.links(), [&](const RvcSubassemblyLinkData& link) {
            addElement(link);
            add(link.pointIndices);
        });
        addEach(section.shapes(), [&](const RvcSubassemblyShapeData& shape) {
            addElement(shape);
            add(shape.linkIndices);
            addEach(shape.innerLinkLists, [&](const IndexList& links) { add(links); });
        });
    }
    void addElement(const RvcSubassemblyElementData& element) {
        addNumber(element.flags);
        addEach(element.codes, [&](const std::string& code) { signature_.add(code); });
    }
    void add(const IndexList& indices) {
        addEach(indices, [&](uint32_t index) { addNumber(index); });
    }

    RvcSignature signature_;
};

} // namespace

uint64_t RvcDbCorridor::definitionDigest() const {
    Digest digest;
    digest.add(readable(*this));
    return digest.value();
}
