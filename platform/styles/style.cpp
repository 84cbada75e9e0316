#include "platform/styles/style.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/reference_audit.h"
#include "platform/framework/relations.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"

void HatchStyle::fields(FieldList& file) {
    file.value(pattern);
    file.value(name);
    file.value(angle);
    file.value(scale);
    file.value(spacing);
    file.value(crossed);
    file.value(origin);
}

void RvcDbStyle::Place::fields(FieldList& file) {
    file.value(component);
    file.value(view);
}

void RvcDbStyle::setName(std::string_view name) { setNodeName(nameHandle(name)); }
std::string RvcDbStyle::description() const { return valueOf(*this, attr::description, ""); }
void RvcDbStyle::setDescription(std::string_view description) { setValue(*this, attr::description, description); }

static auto* componentAt(auto& components, int component, int view) {
    const auto found = components.find({component, view});
    return found == components.end() ? nullptr : &found->second;
}

DisplayStyle* RvcDbStyle::displayComponent(int component, int view) { return componentAt(displays_, component, view); }
const DisplayStyle* RvcDbStyle::displayComponent(int component, int view) const {
    return componentAt(displays_, component, view);
}
HatchStyle* RvcDbStyle::hatchComponent(int component, int view) { return componentAt(hatches_, component, view); }
const HatchStyle* RvcDbStyle::hatchComponent(int component, int view) const {
    return componentAt(hatches_, component, view);
}

static CxDbObjectId entryOf(CxDbObjectId table, std::string_view name) {
    const auto entries = open<ObjectDictionary>(table, Access::read);
    return entries ? entries->find(name) : CxDbObjectId();
}

DisplayStyle& RvcDbStyle::addDisplayComponent(int component, int view) {
    const auto [place, isNew] = displays_.try_emplace({component, view});
    const CxDbDatabase* drawing = database() ? database() : CxDbDatabase::working();
    if (isNew && drawing) {
        place->second.layer = entryOf(drawing->layers(), "0");
        place->second.linetype = entryOf(drawing->linetypes(), "ByLayer");
    }
    return place->second;
}

HatchStyle& RvcDbStyle::addHatchComponent(int component, int view) { return hatches_[{component, view}]; }

CxDbObjectId RvcDbStyle::copyAs(std::string_view name) {
    const auto parent = open<RvcDbTreeNode>(ownerId(), Access::read);
    std::unique_ptr<CxDbObject> copy = clone();
    if (!parent || !copy) return {};
    std::unique_ptr<RvcDbStyle> style(static_cast<RvcDbStyle*>(copy.release()));
    style->setName(name);
    const CxDbObjectId id = static_cast<RvcDbStyle&>(*parent).insert(std::move(style), false);
    if (const auto made = open<RvcDbStyle>(id, Access::write)) made->duplicateComponents();
    return id;
}

void RvcDbStyle::copyCommonTo(RvcDbStyle& other) const {
    other.assertWriteEnabled();
    other.setNodeName(nodeName());
    other.attributes() = attributes();
    other.displays_ = displays_;
    other.hatches_ = hatches_;
}

std::unique_ptr<CxDbObject> RvcDbStyle::emptyOne() const {
    const CxRxClass* parent = ownerId().runtimeClass();
    if (!parent || parent->derivesFrom(desc<RvcDbStyle>())) return nullptr;
    auto collection = std::unique_ptr<RvcDbStyle>(static_cast<RvcDbStyle*>(isA()->create().release()));
    collection->setNodeName(nodeName());
    return collection;
}

void RvcDbStyle::fields(FieldList& file) {
    RvcDbTreeNode::fields(file);
    file.map(displays_);
    file.map(hatches_);
}

Crvx::ErrorStatus RvcDbStyle::audit(CxDbAuditInfo& info) {
    ReferenceAudit audit(info, RvcDbTreeNode::audit(info));
    const std::vector<RvcAttribute> all(attributes().values().begin(),
                                        attributes().values().end()); // repairs may write
    for (const RvcAttribute& each : all)
        auditAttribute(each, audit);
    return audit.result();
}

void RvcDbStyle::initStyleDefaults() {
    createDisplayComponents();
    setStandardComponentProperties();
    createHatchComponents();
    setStandardHatchProperties();
}

void RvcDbStyle::added(RvcDbTreeNode& parent) {
    if (dynamic_cast<RvcDbStyle*>(&parent)) initStyleDefaults(); // else this is a collection
}

void RvcDbFeatureLineStyle::createDisplayComponents() {
    for (const int view : {StyleView::plan, StyleView::model})
        addDisplayComponent(0, view).colour = 3;
}

void RvcDbProfileStyle::createDisplayComponents() { addDisplayComponent(0, StyleView::profile).colour = 1; }
void RvcDbSectionStyle::createDisplayComponents() { addDisplayComponent(0, StyleView::section).colour = 34; }

void RvcDbStyle::collectStyleReferences(ReferenceCollector& references) const {
    for (const RvcAttribute& each : attributes().values())
        if (typeOf(each.id()) == AttributeType::style)
            references.add(each.get<CxDbObjectId>().value_or(CxDbObjectId()));
    for (const auto& [place, display] : displays_)
        references.add(display.markerStyle);
}

static CxDbObjectId makeStyle(const StyleClass& styles, CxDbObjectId parent, NameHandle name) {
    const CxRxClass* styleClass = cxrxFindCxRxClass(styles.className);
    std::unique_ptr<CxRxObject> made = styleClass ? styleClass->create() : nullptr;
    if (!dynamic_cast<RvcDbTreeNode*>(made.get())) return {};
    std::unique_ptr<RvcDbTreeNode> style(static_cast<RvcDbTreeNode*>(made.release()));
    style->setNodeName(name);
    const auto node = open<RvcDbTreeNode>(parent, Access::read);
    return node ? node->add(std::move(style)) : CxDbObjectId();
}

static CxDbObjectId childOf(CxDbObjectId parent, NameHandle name) {
    const auto node = open<RvcDbTreeNode>(parent, Access::read);
    return node ? node->child(name) : CxDbObjectId();
}

static CxDbObjectId findOrMake(const StyleClass& styles, CxDbObjectId parent, NameHandle name, bool create) {
    const CxDbObjectId found = childOf(parent, name);
    return found.isNull() && create ? makeStyle(styles, parent, name) : found;
}

CxDbObjectId styleCollection(const StyleClass& styles, CxDbDatabase* database, bool create) {
    return findOrMake(styles, treeRoot(database, create), styles.collection, create);
}

CxDbObjectId defaultStyle(const StyleClass& styles, CxDbDatabase* database, bool create) {
    const CxDbObjectId collection = styleCollection(styles, database, create);
    if (const auto node = open<RvcDbTreeNode>(collection, Access::read); node && !node->defaultChild().isNull())
        return node->defaultChild();
    return findOrMake(styles, collection, standardStyleName, create);
}

CxDbObjectId findStyle(const StyleClass& styles, std::string_view name, CxDbDatabase* database, bool create) {
    return findOrMake(styles, styleCollection(styles, database, create), nameHandle(name), create);
}

CxDbObjectIdArray styleIds(const StyleClass& styles, CxDbDatabase* database) {
    const auto collection = open<RvcDbTreeNode>(styleCollection(styles, database, false), Access::read);
    return collection ? collection->children() : CxDbObjectIdArray();
}

namespace styles {
const StyleClass marker{"RvcDbMarkerStyle", 60000};
const StyleClass featureLine{"RvcDbFeatureLineStyle", 60001};
const StyleClass surface{"RvcDbSurfaceStyle", 60002};
const StyleClass alignment{"RvcDbAlignmentStyle", 60003};
const StyleClass profile{"RvcDbProfileStyle", 60004};
const StyleClass section{"RvcDbSectionStyle", 60010};
const StyleClass alignmentLabelSet{"RvcDbAlignmentLabelSet", 60005};
const StyleClass profileLabelSet{"RvcDbProfileLabelSet", 60006};
const StyleClass slopePattern{"RvcDbSlopePatternStyle", 60007};
const StyleClass table3777{"RvcDbTableStyle", 3777};
const StyleClass table3778{"RvcDbTableStyle", 3778};

constexpr NameHandle firstLabelCollection = 61000;
constexpr uint32_t labelKinds = 0x0F00B000; // the last twelve bits differ

StyleClass label(uint32_t labelKind) { return {"RvcDbLabelStyle", firstLabelCollection + (labelKind & 0xFFF)}; }

std::optional<uint32_t> labelKindOf(NameHandle collection) {
    if (collection < firstLabelCollection || collection > firstLabelCollection + 0xFFF) return {};
    return labelKinds | (collection - firstLabelCollection);
}
} // namespace styles
