// How a corridor is filed.

#include "platform/host/db/database.h"
#include "platform/styles/style.h"
#include "roadway/common/json_text.h"
#include "roadway/corridor/model/attribute_ids.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/fingerprints.h"
#include "roadway/styles/code_set_style_data.h"
#include "roadway/styles/style_classes.h"
#include "roadway/subassembly/run/layer_records.h"

namespace {

/// Passes over a flag that some versions had and nobody needs.
void passOverFlag(FieldList& file, uint16_t firstVersion, uint16_t lastVersion) {
    if (file.version() >= firstVersion && file.version() <= lastVersion) file.value(false);
}

/// The assemblies whose regions are to be built anew.
std::set<CxDbObjectId> assembliesToApply(const RvcImpCorridor& corridor) {
    std::set<CxDbObjectId> assemblies;
    for (const CorridorBaseline& baseline : corridor.baselines)
        for (const CorridorRegion& region : baseline.regions)
            if (baseline.build.isOutOfDate() || region.build.isOutOfDate()) assemblies.insert(region.assemblyId);
    return assemblies;
}

} // namespace

void RvcImpCorridor::fields(FieldList& file) {
    if (file.writing()) {
        noteRegionCurveSettings();
        noteTargetLayers();
    }
    const bool isFileWritten = file.writing() && file.kind() == FilerKind::file;
    const std::string transitions = isFileWritten ? transitionText() : "";
    if (isFileWritten) noteBaselineStationFingerprints();
    if (!transitions.empty()) noteAttribute({attr::transitionGroups, transitions});
    RvcImpEnt::fields(file);
    if (!transitions.empty()) noteAttribute(RvcAttribute(attr::transitionGroups));
    const uint16_t version = file.version();
    const bool partial = isAttributeOptionSet();
    fileOptions(file);
    file.map(featureLineCodes);
    fileSurfaces(file, partial);

    bool wasOutOfDate = buildState() != BuildState::upToDate;
    if (!partial) {
        file.value(rebuildAutomatic);
        if (version >= 169) {
            if (version < 1020) file.value(wasOutOfDate);
            std::set<CxDbObjectId> assemblies = assembliesToApply(*this); // others read them; here regions compare
            file.softPointers(assemblies);
        }
    }
    file.valueSinceAs<uint32_t>(1020, stationReferenceKind, StationReferenceKind::plainStations);
    fileBaselines(file, baselines, partial);
    if (file.reading() && file.kind() == FilerKind::file) repairGuids();
    if (file.kind() == FilerKind::undo) {
        fileBaselines(file, baselinesAway, false);
        for (CorridorBaseline& each : baselines)
            fileCode(file, each);
    }
    passOverFlag(file, 215, 218);
    if (version >= 465) {
        if (!file.reading() && file.kind() == FilerKind::file) {
            savedMin = extents().minPoint();
            savedMax = extents().maxPoint();
        }
        file.value(savedMin);
        file.value(savedMax);
    }
    if (!partial) fileBuildState(file, wasOutOfDate);
    if (file.reading()) {
        restoreRegionCurveSettings();
        if (file.kind() == FilerKind::file) {
            restoreTargetLayers();
            checkBaselineStationFingerprints();
            completeSlopePatterns();
        }
    }
    fileStationRecords(file);
    fileTransitionGroups(file);
}

/// Files the build state: files have one word for the corridor with all its baselines.
void RvcImpCorridor::fileBuildState(FieldList& file, bool wasOutOfDate) {
    if (file.kind() != FilerKind::file) return build.fields(file);
    BuildState state = buildState();
    file.valueSinceAs<uint32_t>(1020, state, wasOutOfDate ? BuildState::outOfDate : BuildState::upToDate);
    if (file.reading() && state > buildState()) build.setState(state);
}

void RvcImpCorridor::fileOptions(FieldList& file) {
    const uint16_t version = file.version();
    file.hardPointer(styleId);
    if (version >= 180)
        file.hardPointer(codeSetStyleId);
    else
        passOverOwnStyle(file);
    if (version >= 190) file.value(codeSwitches);
    if (file.reading() && file.kind() == FilerKind::file) ensureDefaultStyles();
    passOverFlag(file, 182, 186);
    file.valueSince(162, optionFlagA, false);
    file.value(optionWord);
}

void RvcImpCorridor::fileBaselines(FieldList& file, BaselineList& list, bool partial) {
    const uint32_t count = file.count(list.size());
    if (file.reading()) list.clear();
    for (uint32_t i = 0; i < count && file; ++i)
        (file.reading() ? list.emplace_back(stationReferenceKind) : list[i])
            .fields(file, stationReferenceKind, partial, i + 1);
}

/// Gives baselines and regions of old drawings, which have no GUIDs, the same ones each time that such a drawing is
/// read. A GUID that another one has already is made anew with a further number.
void RvcImpCorridor::repairGuids() {
    const CxDbDatabase* drawing = database();
    if (!drawing) return;
    const CxDbObjectId corridor = entity()->objectId();
    std::set<Guid> taken{Guid()};
    for (const CorridorBaseline& baseline : baselines) {
        taken.insert(baseline.guid);
        for (const CorridorRegion& region : baseline.regions)
            taken.insert(region.stations.guid);
    }
    const auto repair = [&](Guid& guid, const CxDbObjectIdArray& objects, std::vector<uint32_t> numbers) {
        if (!guid.isNull()) return;
        guid = makeNameBasedGuid(*drawing, objects, numbers);
        numbers.push_back(0);
        for (; !taken.insert(guid).second; ++numbers.back())
            guid = makeNameBasedGuid(*drawing, objects, numbers);
    };
    for (uint32_t b = 0; b < baselines.size(); ++b) {
        CorridorBaseline& baseline = baselines[b];
        CxDbObjectIdArray objects{corridor, baseline.alignmentId, baseline.profileId};
        repair(baseline.guid, objects, {b});
        for (uint32_t r = 0; r < baseline.regions.size(); ++r) {
            CorridorRegion& region = baseline.regions[r];
            objects.resize(3);
            objects.push_back(region.assemblyId);
            repair(region.stations.guid, objects, {b, r});
        }
    }
}

void RvcImpCorridor::fileStationRecords(FieldList& file) {
    if (file.version() >= 1210) {
        file.softPointerMap(stationRecords);
        file.value(pointRecords);
        return;
    }
    if (file.version() < 1102) return;
    // Records of another form; the next rebuild makes them anew.
    const uint32_t count = file.count(0);
    for (uint32_t i = 0; i < count && file; ++i) {
        CxDbObjectId alignment;
        file.value(std::array<double, 6>{});
        file.softPointer(alignment);
        for (CorridorBaseline& baseline : baselines)
            if (file.reading() && baseline.alignmentId == alignment) baseline.build.inputChanged();
    }
    if (file.reading()) stationRecords.clear();
}

// ---- Layers that are aimed at. Files have them among the attributes of the corridor, by the places of their regions

void RvcImpCorridor::noteTargetLayers() {
    RvcParamLayerRecords records;
    for (uint32_t b = 0; b < baselines.size(); ++b)
        for (uint32_t r = 0; r < baselines[b].regions.size(); ++r)
            for (const TargetLayers& each : *baselines[b].regions[r].targetLayers)
                records[{b, r, each.subassembly, each.parameter}] = each.layers;
    noteAttribute(records.empty() ? RvcAttribute(attr::targetLayers)
                                  : RvcAttribute(attr::targetLayers, writeParamLayerRecords(records)));
}

void RvcImpCorridor::restoreTargetLayers() {
    const RvcAttribute* text = attributes().find(attr::targetLayers);
    if (!text || !database()) return;
    for (const auto& [key, layers] : readParamLayerRecords(text->get<std::string>().value_or(""), *database()))
        if (CorridorRegion* region = editRegion(key.baseline, key.region))
            region->setLayersOf(key.subassembly, key.param, layers);
}
