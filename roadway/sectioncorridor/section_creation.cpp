/*
 * Creates sections on a sample line for corridors and corridor surfaces. Both public functions go
 * through create, which checks the source, makes the entity that fits it, ties it to source and
 * line, and gives it style, name and layer in that order. The first update, which fills the
 * section, is optional. The group supplies the list of sources and a part of the default name.
 */
#include "roadway/sectioncorridor/section_creation.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/common/text.h"
#include "platform/host/db/database.h"
#include "platform/settings/layers.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "roadway/styles/style_classes.h"

namespace {

// The key finds a surface only when the source is one of the corridor's surfaces; otherwise the
// name of the object stands alone. Corridor "Main" with surface "Top" gives "Main Top".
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
    // A template from the settings wins. Without one the name joins group, line and source, as in
    // "Axis - L1 - Main Top".
    if (!pattern.empty()) return expandTemplate(pattern, section, context);
    return formatText("%s - %s - %s", group.name(), line.name(), sourceName(source));
}

} // namespace

static Crvx::ErrorStatus create(RvcDbSampleLine& line, const RvcDbSampleLineGroup& group,
                                const RvcSampledObjectInfo& source, bool updateNow) {
    const bool isCorridor = source.kind == RvcSampledObjectInfo::corridor;
    if (!isCorridor && source.kind != RvcSampledObjectInfo::corridorSurface) return Crvx::eInvalidInput;
    if (!open<RvcDbCorridor>(source.object.objectId(), Access::read)) return Crvx::eInvalidInput;
    // This comes before anything is added to the drawing, so that a line which has the section, or
    // takes it back, does not get a second one.
    if (line.regainSection(source)) return Crvx::eSectionExists;

    CxDbDatabase& drawing = *line.database();
    const auto made = [&]() -> Opened<RvcDbSection> {
        if (isCorridor) return drawing.add(std::make_unique<RvcDbSectionCorridor>());
        return drawing.add(std::make_unique<RvcDbSection>());
    }();
    // The source and the line must be known before the steps below: the style of a surface section
    // is looked at only after this call, and the name may be expanded from the section's own
    // attributes.
    made->take(source, line);
    // The section of a corridor refuses a style that is no code set.
    const bool hasStyle = isCorridor ? made->setStyleId(source.styleId) == Crvx::eOk : !made->styleId().isNull();
    if (!hasStyle) made->setStyleId(defaultStyle(isCorridor ? styles::codeSet : styles::section, &drawing, true));
    made->setName(sectionName(*made, line, group, source));
    // The layer can depend on the name, which therefore has to be set first.
    made->setLayer(provideObjectLayer(&drawing, desc<RvcDbSection>(), made->name()));
    // The section stays without cross-section data until a later update; eOk then only says that
    // it was made.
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
        // Sources that are switched off and plain surfaces are passed over without a status.
        if (!source.sampled || source.kind == RvcSampledObjectInfo::surface) continue;
        const Crvx::ErrorStatus status = create(line, group, source, updateNow);
        // Both are expected when the function runs again for the same line, or when a source has
        // gone, and so do not count as a result.
        if (status != Crvx::eSectionExists && status != Crvx::eInvalidInput) last = status;
    }
    return last;
}
