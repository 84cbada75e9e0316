#include "roadway/sectioncorridor/section_creation.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/common/text.h"
#include "platform/framework/drawing_data.h"
#include "platform/host/db/database.h"
#include "platform/host/db/undo.h"
#include "platform/settings/layers.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "roadway/styles/style_classes.h"

#include <algorithm>
#include <set>

namespace {

std::string sourceName(const RvcSampledObjectInfo& source) {
    const auto corridor = open<RvcDbCorridor>(source.object.objectId(), Access::read);
    const auto surface = corridor ? corridor->surfaceIndexFromGuid(source.surfaceKey) : std::nullopt;
    const std::string name = nameOf(source.object.objectId());
    return surface ? name + " " + corridor->surfaces()[*surface].name : name;
}

std::string sectionName(const RvcDbSection& section, const RvcDbSampleLine& line, const RvcDbSampleLineGroup& group,
                        const RvcSampledObjectInfo& source) {
    const RvcAttributeContext context{.object = line.objectId()};
    const std::string pattern = setting(line.database(), "RvcSection", attr::sectionNameTemplate, std::string());
    if (!pattern.empty()) return expandTemplate(pattern, section, context);
    return formatText("%s - %s - %s", group.name(), line.name(), sourceName(source));
}

} // namespace

static Crvx::ErrorStatus create(RvcDbSampleLine& line, const RvcDbSampleLineGroup& group,
                                const RvcSampledObjectInfo& source, bool updateNow) {
    const bool isCorridor = source.kind == RvcSampledObjectInfo::corridor;
    if (!isCorridor && source.kind != RvcSampledObjectInfo::corridorSurface) return Crvx::eInvalidInput;
    if (line.hasSection(source)) return Crvx::eSectionExists;
    if (!open<RvcDbCorridor>(source.object.objectId(), Access::read)) return Crvx::eInvalidInput;

    CxDbDatabase& drawing = *line.database();
    const auto made = [&]() -> Opened<RvcDbSection> {
        if (isCorridor) return drawing.add(std::make_unique<RvcDbSectionCorridor>());
        return drawing.add(std::make_unique<RvcDbSection>());
    }();
    made->take(source, line);
    // The section of a corridor refuses a style that is no code set.
    const bool hasStyle = isCorridor ? made->setStyleId(source.styleId) == Crvx::eOk : !made->styleId().isNull();
    if (!hasStyle) made->setStyleId(defaultStyle(isCorridor ? styles::codeSet : styles::section, &drawing, true));
    made->setName(sectionName(*made, line, group, source));
    made->setLayer(provideObjectLayer(&drawing, desc<RvcDbSection>(), made->name()));
    line.addSection(made->objectId());
    if (!updateNow) return Crvx::eOk;
    return made->imp().update(&line);
}

Crvx::ErrorStatus createSection(RvcDbSampleLine& line, const RvcDbSampleLineGroup& group,
                                const RvcSampledObjectInfo& source) {
    return create(line, group, source, true);
}

Crvx::ErrorStatus createSectionsForSampleLine(RvcDbSampleLine& line, const RvcDbSampleLineGroup& group,
                                              bool updateNow) {
    Crvx::ErrorStatus last = Crvx::eOk;
    for (const RvcSampledObjectInfo& source : group.sources()) {
        if (!source.sampled || source.kind == RvcSampledObjectInfo::surface) continue;
        const Crvx::ErrorStatus status = create(line, group, source, updateNow);
        if (status != Crvx::eSectionExists && status != Crvx::eInvalidInput) last = status;
    }
    return last;
}

// ---- After a line has changed

namespace {

/// Changed sample lines that wait for their sections, with their groups.
struct PendingSections {
    std::set<std::pair<CxDbObjectId, CxDbObjectId>> places;
};

CxDbObjectId firstSectionCorridor(const CxDbObjectIdArray& sections) {
    const auto found = std::ranges::find(sections, desc<RvcDbSectionCorridor>(), &CxDbObjectId::runtimeClass);
    return found == sections.end() ? CxDbObjectId() : *found;
}

} // namespace

void sectionCorridorModifiedHook(CxDbObject& watching, CxDbObject& notifying, RelatedChange::Kind kind) {
    const auto* group = dynamic_cast<RvcDbSampleLineGroup*>(&watching);
    const auto* line = dynamic_cast<RvcDbSampleLine*>(&notifying);
    if (!group || !line || kind != RelatedChange::Kind::modified) return;
    // One of the sections does the work at the end of the command.
    CxDbObjectId worker = firstSectionCorridor(line->sections());
    const bool isLacking = worker.isNull() && std::ranges::count(group->sources(), RvcSampledObjectInfo::corridor,
                                                                 &RvcSampledObjectInfo::kind);
    if (isLacking) worker = firstSectionCorridor(group->sections());
    if (worker.isNull()) return;
    drawingData<PendingSections>(*group->database()).places.emplace(line->objectId(), group->objectId());
    if (!CommandScope::defer(worker)) createPendingSections(*group->database(), {});
}

void createPendingSections(CxDbDatabase& drawing, std::string_view command) {
    const auto places = std::exchange(drawingData<PendingSections>(drawing).places, {});
    if (command == "RVCCREATESECTIONVIEW") return;
    for (const auto& [lineId, groupId] : places) {
        const auto line = open<RvcDbSampleLine>(lineId, Access::write);
        const auto group = open<RvcDbSampleLineGroup>(groupId, Access::read);
        if (line && group) createSectionsForSampleLine(*line, *group, true);
    }
}
