// What drawings keep of the cross-section of a corridor.

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/drawing_data.h"
#include "platform/host/db/field_list.h"
#include "roadway/sectioncorridor/old_sections.h"
#include "roadway/sectioncorridor/section_corridor.h"

/// Files the sections as old drawings have them, one for each baseline.
static void fileByBaseline(FieldList& file, RvcImpSectionCorridor::DataMap& map) {
    // For writing, the pieces of all regions are laid out flat: a baseline with two regions of one
    // piece each gives two entries with the same baseline index. Region and piece numbers are not
    // kept.
    std::vector<std::pair<uint32_t, RvcRoadwayStateData>> sections;
    for (const auto& [key, pieces] : map)
        if (key.kind == RvcSectionCorridorDataKey::baselineRegion)
            for (const RvcRoadwayStateData& piece : pieces)
                sections.emplace_back(key.baselineIndex, piece);
    const uint32_t count = file.count(sections.size());
    if (file.reading()) map.clear();
    for (uint32_t i = 0; i < count && file; ++i) {
        // Reading uses a single slot over and over, while writing steps through the list gathered
        // above.
        if (file.reading()) sections.resize(1);
        auto& [baseline, section] = sections[file.reading() ? 0 : i];
        file.value(baseline);
        file.value(section);
        // A section that failed to read is not added. Of several entries for one baseline the
        // first stays, since try_emplace leaves a present key alone.
        if (file.reading() && file) map.try_emplace({.baselineIndex = baseline}, 1, std::move(section));
    }
}

void RvcImpSectionCorridor::fields(FieldList& file) {
    RvcImpSection::fields(file);
    const uint16_t version = file.version();
    if (file.reading() && version < 524) state = 2;

    if (file.kind() != FilerKind::undo) { // what was cut stays
        if (version >= 912)
            file.map(dataMap);
        else
            fileByBaseline(file, dataMap);
        file.valueSince(1220, cutFrom_, uint64_t{0});
    }
    if (version >= 234) {
        file.value(isLineLocked);
        file.value(upperOffsetLimit);
        file.value(lowerOffsetLimit);
    }
    if (version >= 306)
        for (const ElementKind kind : elementKinds)
            labelOverrides.of(kind).fields(file, kind);
    // What follows brings old drawings up to date, so it is neither for writing nor for undo,
    // which also keeps basis_.
    if (!file.reading() || file.kind() == FilerKind::undo) return;
    basis_.reset();
    // Has to come after the overrides were read, since they receive the subassemblies from this
    // one list, one element kind after the other.
    if (const RvcAttribute* old = version < 1032 ? attributes().find(attr::oldLabelReferences) : nullptr) {
        auto subassemblies = old->get<std::vector<TesObjectReference>>().value_or(std::vector<TesObjectReference>());
        for (LabelOverrides& each : labelOverrides)
            each.takeSubassemblies(subassemblies);
        noteAttribute(RvcAttribute(attr::oldLabelReferences));
    }
    if (file.kind() == FilerKind::file && database())
        drawingData<LandRecord>(*database()).sectionCorridorVersions[entity()->objectId()] = version;
}
