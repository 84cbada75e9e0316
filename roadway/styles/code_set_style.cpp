#include "roadway/styles/code_set_style.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/reference_audit.h"
#include "platform/host/db/database.h"
#include "roadway/styles/style_classes.h"

namespace {

using Data = RvcRoadwayStyleSetData;
using Entry = RvcCodeStyleEntry;

const StyleClass& classOf(ElementKind kind) {
    return kind == ElementKind::point ? styles::marker : kind == ElementKind::link ? styles::link : styles::shape;
}

CxDbObjectId defaultOf(ElementKind kind, const RvcDbStyle& style) {
    return defaultStyle(classOf(kind), style.database(), true);
}

/// Whether a style is the collection of these styles, which is one itself but draws nothing.
bool isCollection(const RvcDbStyle& style) {
    const CxRxClass* owner = style.ownerId().runtimeClass();
    return owner && !owner->derivesFrom(desc<RvcDbStyle>());
}

struct BulkAttribute {
    uint32_t id;
    ElementKind kind;
    RvcCodeStyles::Id field;
};
constexpr BulkAttribute bulkAttributes[] = {
    {attr::allMarkerStyles, ElementKind::point, &Entry::styleId},
    {attr::allLinkStyles, ElementKind::link, &Entry::styleId},
    {attr::allShapeStyles, ElementKind::shape, &Entry::styleId},
    {attr::pointLabel, ElementKind::point, &Entry::labelStyleId},
    {attr::linkLabel, ElementKind::link, &Entry::labelStyleId},
    {attr::shapeLabel, ElementKind::shape, &Entry::labelStyleId},
};

} // namespace

Data& RvcDbRoadwayStyleSet::editStyles() {
    assertWriteEnabled();
    setChanged();
    return styles_;
}

bool RvcDbRoadwayStyleSet::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context) {
    for (const BulkAttribute& bulk : bulkAttributes) {
        if (bulk.id != attribute.id()) continue;
        editStyles().of(bulk.kind).setAll(bulk.field, attribute.get<CxDbObjectId>().value_or(CxDbObjectId()));
        return true;
    }
    return RvcDbStyle::setAttribute(attribute, context);
}

void RvcDbRoadwayStyleSet::initStyleDefaults() {
    RvcDbStyle::initStyleDefaults();
    Data& data = editStyles();
    for (const ElementKind kind : elementKinds)
        for (Entry* entry : {&data.of(kind).noCode, &data.of(kind).unmatched}) {
            entry->styleId = defaultOf(kind, *this);
            if (kind == ElementKind::point)
                entry->featureLineStyleId = defaultStyle(styles::featureLine, database(), true);
        }
}

void RvcDbRoadwayStyleSet::collectStyleReferences(ReferenceCollector& references) const {
    RvcDbStyle::collectStyleReferences(references);
    styles_.collectStyleReferences(references);
}

Crvx::ErrorStatus RvcDbRoadwayStyleSet::audit(CxDbAuditInfo& info) {
    ReferenceAudit audit(info, RvcDbStyle::audit(info));
    if (isCollection(*this)) return audit.result();
    for (const ElementKind kind : elementKinds) {
        const CxRxClass* required = descriptorNamed(classOf(kind).className);
        const auto check = [&](Entry& entry) {
            audit.check(entry.styleId, required, [&] {
                const CxDbObjectId style = defaultOf(kind, *this);
                if (style.isNull()) return false;
                editStyles();
                entry.styleId = style;
                return true;
            });
        };
        check(styles_.of(kind).unmatched);
        for (auto& [code, entry] : styles_.of(kind).codes)
            check(entry);
    }
    return audit.result();
}

void RvcDbRoadwayStyleSet::fields(FieldList& file) {
    RvcDbStyle::fields(file);
    file.value(styles_);
    if (file && file.reading() && file.kind() == FilerKind::file && !isCollection(*this))
        completeStyles(file.version());
}

void RvcDbRoadwayStyleSet::completeStyles(uint16_t version) {
    for (const ElementKind kind : elementKinds) {
        RvcCodeStyles& codes = styles_.of(kind);
        for (Entry* entry : {&codes.unmatched, &codes.noCode})
            if (entry->styleId.isNull()) entry->styleId = defaultOf(kind, *this);
        if (version < 434)
            codes.setAll(&Entry::featureLineStyleId, defaultStyle(styles::featureLine, database(), true));
    }
}

std::string codeDescription(CxDbObjectId codeSetStyle, ElementKind kind, std::string_view code) {
    const auto style = open<RvcDbRoadwayStyleSet>(codeSetStyle, Access::read);
    const RvcCodeStyleEntry* entry = style ? style->styles().of(kind).find(code) : nullptr;
    return entry ? entry->description : "";
}
