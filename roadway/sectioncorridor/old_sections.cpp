/*
 * Brings cross-sections of corridors up to date after their drawing was read.
 * `updateLoadedSections` goes through the noted sections and calls `afterLoad` with the version of
 * each. That first adds the results of offset baselines to data older than 912, then gives GUIDs
 * to the label groups, and last renews the keys of data older than 1219. The keys come last
 * because the added results are filed by index alone and need their GUIDs as well.
 */
#include "roadway/sectioncorridor/old_sections.h"

#include "platform/files/files.h"
#include "platform/framework/drawing_data.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"
#include "platform/sections/sample_line.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/sectioncorridor/section_corridor.h"

#include <cmath>

void placeOffsetBaselineResultsInSection(const RvcDbCorridor& corridor, const RvcDbSampleLine& line,
                                         CxDbObjectId mainAlignment, double station, const RvcRoadwayStateData& source,
                                         RvcRoadwayStateData& section, std::string_view name, uint32_t baseline,
                                         uint32_t region) {
    const CxDbObjectId alignmentId =
        corridor.getOffsetBaselineAlignmentId(baseline, region, name).value_or(CxDbObjectId());
    const CxDbObjectId profileId = corridor.getOffsetBaselineProfileId(baseline, region, name).value_or(CxDbObjectId());
    const auto main = open<RvcDbAlignment>(mainAlignment, Access::read);
    const auto alignment = open<RvcDbAlignment>(alignmentId, Access::read);
    const auto profile = open<RvcDbVAlignment>(profileId, Access::read);
    // Each step needs the one before: the point of the main alignment at the station, the place
    // where a line to its right meets the offset alignment, the frame there, and that place along
    // the sample line. If one fails, `section` stays as it was.
    const auto from = main && alignment ? main->frameAt(station) : std::nullopt;
    const auto crossing = from ? alignment->hit(from->point, from->right(), true) : std::nullopt;
    const auto frame = crossing ? alignment->frameAt(crossing->station) : std::nullopt;
    const auto along = frame ? line.along(crossing->point) : std::nullopt;
    if (!along) return;

    // How much longer a way across the offset alignment becomes when it goes along the line.
    const double across = std::abs(along->direction.dot(frame->right()));
    const double stretch = across > CxGeContext::gTol.equalPoint ? 1 / across : 0;
    // The results are transformed twice, with a different last flag: the first copy gives the
    // positions in plan, the second is corrected and handed over. Both come from `source`, so
    // their points correspond by index.
    RvcRoadwayStateData inPlan = source;
    inPlan.transformBaselineSubassemblies(alignment.get(), profile.get(), name, false, false);
    RvcRoadwayStateData inSection = source;
    inSection.transformBaselineSubassemblies(alignment.get(), profile.get(), name, false, true);
    for (const CxDbObjectId id : source.getBaselineSubassemblyIds(name)) {
        const RvcSubassemblyData* plan = inPlan.getSubassemblyData(id);
        RvcSubassemblyData* placed = inSection.getSubassemblyData(id);
        if (!plan || !placed) continue;
        for (uint32_t i = 0; i < placed->pointCount(); ++i) {
            CxGeVector3d aside = plan->point(i)->position() - crossing->point;
            // Heights must not count in the distance from the crossing.
            aside.z = 0;
            // The length gives the distance and the dot product the side. With the crossing at
            // offset 12, a length of 3 and a stretch of 2, the point comes to 18 if it lies in the
            // direction of the line, and to 6 if it lies against it.
            placed->point(i)->y = along->offset + std::copysign(aside.length() * stretch, along->direction.dot(aside));
        }
        section.setSubassemblyData(id, std::move(*placed));
    }
}

void RvcImpSectionCorridor::convertOldSectionData(const RvcDbSampleLine& line) {
    const auto corridor = open<RvcDbCorridor>(source.objectId(), Access::read);
    const CxDbObjectId alignment = line.alignmentId();
    if (!corridor || !isUpdateAllowed() || !alignment.isAlive()) return;
    // Several keys can share a baseline, and the loop below adds to `dataMap`; so the indices are
    // gathered first, each once.
    std::set<uint32_t> baselines;
    for (const auto& [key, sections] : dataMap)
        baselines.insert(key.baselineIndex);
    for (const uint32_t b : baselines) {
        const CorridorBaseline* baseline = corridor->imp().baselineAt(b);
        // Asked first, so that no assembly is applied for baselines whose regions have no offset
        // baselines.
        const bool hasOffsets = baseline && std::ranges::any_of(baseline->regions, [](const CorridorRegion& region) {
                                    return !region.offsetBaselines.empty();
                                });
        const auto applied = hasOffsets ? corridor->getAppliedAssemblyAtStation(b, line.station(), true) : std::nullopt;
        if (!applied) continue;
        RvcRoadwayStateData offsets;
        offsets.setAssemblyData(applied->result.getAssemblyData());
        // An offset baseline that follows the alignment of the sample line itself is passed over.
        for (const std::string& name : baseline->regions[applied->region].offsetBaselineNames())
            if (corridor->getOffsetBaselineAlignmentId(b, applied->region, name) != alignment)
                placeOffsetBaselineResultsInSection(*corridor, line, alignment, line.station(), applied->result,
                                                    offsets, name, b, applied->region);
        dataMap[{.baselineIndex = b, .regionIndex = applied->region}].push_back(std::move(offsets));
    }
}

void RvcImpSectionCorridor::afterLoad(uint16_t version) {
    const auto line = open<RvcDbSampleLine>(sampleLineId, Access::read);
    if (version < 912 && line) convertOldSectionData(*line);
    // Without its corridor a section keeps its label groups and keys as they were read, since the
    // GUIDs come from there.
    const auto corridor = open<RvcDbCorridor>(source.objectId(), Access::read);
    if (!corridor) return;
    for (LabelOverrides& each : labelOverrides)
        each.noteBaselines(*corridor);
    if (line) keepUntilRebuild(*corridor, *line);
    if (version >= 1219) return;
    // Keys cannot change inside the map, so it is emptied and filled again. Indices that the
    // corridor does not know get null GUIDs.
    for (auto& [key, sections] : std::exchange(dataMap, {})) {
        RvcSectionCorridorDataKey named = key;
        named.baseline = corridor->getBaselineGuid(key.baselineIndex).value_or(Guid());
        named.region = corridor->getRegionGuid(key.baselineIndex, key.regionIndex).value_or(Guid());
        dataMap.emplace(std::move(named), std::move(sections));
    }
}

void updateLoadedSections(CxDbDatabase& drawing, CxDbObjectIdArray& touched) {
    // Taking the record out of the drawing data means that a second call finds nothing and
    // completes no section twice.
    const auto loaded = std::exchange(drawingData<LandRecord>(drawing).sectionCorridorVersions, {});
    for (const auto& [id, version] : loaded) {
        const auto section = open<RvcDbSectionCorridor>(id, Access::write);
        if (!section) continue;
        section->imp().afterLoad(version);
        // File times decide: if this drawing was written at 10:00 and that of the corridor at
        // 10:05, the section follows its sources again. A corridor in the same drawing needs no
        // such test.
        const CxDbDatabase* source = section->sourceId().database();
        if (source && source != &drawing &&
            RvcWin32Utils::lastWriteTime(drawing.fileName()) < RvcWin32Utils::lastWriteTime(source->fileName()))
            section->followSources();
        touched.push_back(id);
    }
}
