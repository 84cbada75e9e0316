/*
 * Stores the attributes of entities, tells of changes to them, and decides whether an entity moves
 * by itself. RvcDbEntity answers for attributes, while RvcImpEnt holds them; its setAttributeValue
 * records undo and reports the change before it stores, and applyPartialUndo reads that record and
 * goes through the same setter. Closing, erasing and style changes lead to recordGraphicsModified,
 * which spreads to what is drawn together. A transform reaches transformGeometry only if no living
 * object says where the entity lies.
 */
#include "platform/entities/entity.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/entities/anchor.h"
#include "platform/framework/relations.h"
#include "platform/services/user_interface.h"
#include "platform/settings/name_templates.h"
#include "platform/styles/style.h"

#include <algorithm>

bool hasChange(const ChangeList& changes, uint32_t flag, uint32_t kind) {
    return std::ranges::any_of(changes, [&](const CxDbChangeInformation& change) {
        return (change.flags & flag) && (kind == 0 || change.kind == kind);
    });
}

bool RvcImpEnt::setAttributeValue(RvcAttribute attribute) {
    const RvcAttribute* stored = attributes_.find(attribute.id());
    // A missing attribute counts as one without a value, so removing what is not there ends as
    // "nothing to change". `old` is a copy because the undo record needs it whole.
    const RvcAttribute old = stored ? *stored : RvcAttribute(attribute.id());
    if (old == attribute) return false;
    // Without an RvcDbEntity around it the value is stored all the same, with no undo record and
    // no notice.
    if (auto* owner = dynamic_cast<RvcDbEntity*>(entity())) {
        owner->assertWriteEnabled(false);
        if (UndoRecord record = owner->undoRecord(desc<RvcDbEntity>())) {
            // First the code, then the old value: applyPartialUndo reads them in this order.
            record.file().value(int32_t{Change::attribute});
            record.file().value(old);
        }
        const bool isLabel = attribute.id() == attr::name || attribute.id() == attr::description;
        owner->changed(Change::settings, isLabel ? Change::nameOrDescription : Change::attribute);
    }
    return attributes_.set(std::move(attribute));
}

void RvcImpEnt::fields(FieldList& file) {
    TesImpEnt::fields(file);
    file.value(attributes_);
}

namespace {
struct ObjectCollector {
    ReferenceCollector& references;

    void operator()(CxDbObjectId id) const { references.add(id); }
    void operator()(const TesObjectReference& reference) const { references.add(reference); }
    void operator()(const std::vector<TesObjectReference>& all) const {
        for (const TesObjectReference& reference : all)
            references.add(reference);
    }
    // Takes the values that refer to nothing. It also wins for a type that merely converts to one
    // of those above, so a new kind of reference needs its own overload or it is silently passed
    // over.
    template <class V> void operator()(const V&) const {}
};
} // namespace

void RvcImpEnt::collectReferences(ReferenceCollector& references) const {
    TesImpEnt::collectReferences(references);
    for (const RvcAttribute& attribute : attributes_.values())
        std::visit(ObjectCollector{references}, attribute.value());
}

// The attribute holds a handle, not the text; an entity without a name passes a default handle on.
std::string RvcDbEntity::name() const { return nameText(valueOf(*this, attr::name, NameHandle{})); }
std::string RvcDbEntity::description() const { return valueOf(*this, attr::description, ""); }
void RvcDbEntity::setName(std::string_view name) { setValue(*this, attr::name, nameHandle(name)); }
void RvcDbEntity::setDescription(std::string_view description) {
    setValue(*this, attr::description, std::string(description));
}

bool RvcDbEntity::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    assertReadEnabled();
    // The next number is worked out at each request and never looked up among the stored
    // attributes.
    if (attribute.id() == attr::nextNumber) {
        const int next = nextCounter(database(), counterGroup(), context.text.value_or(""));
        return attribute.set(std::to_string(next)) == Crvx::eOk;
    }
    const RvcAttribute* stored = imp().attributes().find(attribute.id());
    // A description that was never set is found as empty text, whereas other missing attributes
    // give false and leave `attribute` as it came.
    if (!stored && attribute.id() == attr::description) return attribute.set("") == Crvx::eOk;
    if (stored) attribute = *stored;
    return stored;
}

bool RvcDbEntity::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext&) {
    if (!isInRange(attribute)) return false;
    // Compares with description() because a missing one reads as "". Setting "" on it would
    // otherwise store a value and report a change. True means that the value was accepted, not
    // that something changed.
    const bool isAsItWas = attribute.id() == attr::description && attribute.get<std::string>() == description();
    if (!isAsItWas) imp().setAttributeValue(attribute);
    return true;
}

void RvcDbEntity::listAttributeIds(std::vector<uint32_t>& ids) const {
    ids.insert(ids.end(), {attr::name, attr::description});
}

void RvcDbEntity::recordGraphicsModified(bool modified) {
    RvcDbBridgeImpl::recordGraphicsModified(modified);
    if (!modified) return;
    // The qualified call bypasses this override, so two entities that list each other do not call
    // back and forth without end. It also lets read access do for the others.
    for (const CxDbObjectId id : drawnTogether())
        if (const auto other = open<CxDbEntity>(id, Access::read)) other->CxDbEntity::recordGraphicsModified();
}

Crvx::ErrorStatus RvcDbEntity::subClose() {
    if (isModified()) recordGraphicsModified();
    return RvcDbBridgeImpl::subClose();
}

Crvx::ErrorStatus RvcDbEntity::subErase(bool erasing) {
    const auto status = RvcDbBridgeImpl::subErase(erasing);
    // Holds for erasing and for bringing back alike, but only once the base class has agreed.
    if (status == Crvx::eOk) recordGraphicsModified();
    return status;
}

void RvcDbEntity::onRelated(const RelatedChange& change) {
    RvcDbBridgeImpl::onRelated(change);
    if (change.source.isA()->derivesFrom(desc<RvcDbStyle>())) recordGraphicsModified();
}

/// The living objects that say where an entity lies. Empty: it has a place of its own.
static CxDbObjectIdArray placesOf(const RvcDbEntity& entity) { return livingOf(entity.placedBy()); }

// Walks from the objects that place this one to those that place them, until one with a place of
// its own is being moved. If A places this entity and B places A, the list grows from A to A, B,
// and only B is asked about: moving A alone does not count, as A lies where B says.
bool RvcDbEntity::movesAlong() const {
    if (DrawingOperation::isTransform(RvcBaseServices::operation(database()))) return true;
    CxDbObjectIdArray all = placesOf(*this);
    // The list grows during the walk, hence the index in place of iterators.
    for (size_t i = 0; i < all.size(); ++i) {
        const auto place = open<RvcDbEntity>(all[i], Access::read);
        const CxDbObjectIdArray further = place ? placesOf(*place) : CxDbObjectIdArray();
        if (further.empty() && CommandScope::worksOn(all[i])) return true;
        // Adding each object once keeps the walk finite when objects place each other in a circle.
        for (const CxDbObjectId id : further)
            if (id != objectId() && !std::ranges::count(all, id)) all.push_back(id);
    }
    return false;
}

Crvx::ErrorStatus RvcDbEntity::subTransformBy(const CxGeMatrix3d& transform) {
    if (placesOf(*this).empty()) return transformGeometry(transform);
    // eOk changes nothing here: the entity follows the objects that place it, and transforming it
    // as well would move it twice.
    return movesAlong() ? Crvx::eOk : Crvx::eNotApplicable;
}

std::optional<AnchorPlacement> RvcDbEntity::getAnchorPlacement(const RvcFeatureAnchorDefinition&) const { return {}; }

Crvx::ErrorStatus RvcDbEntity::applyPartialUndo(FieldList& file, CxRxClass* addressee) {
    // A record belongs to the class that wrote it; those of other classes go on to the base class.
    if (addressee != desc<RvcDbEntity>()) return RvcDbBridgeImpl::applyPartialUndo(file, addressee);
    int32_t code = 0;
    file.value(code);
    if (code != Change::attribute) return Crvx::eNotImplemented;
    RvcAttribute old;
    file.value(old);
    // Stores only what was read without error. An old value that was empty removes the attribute
    // again, which undoes its first setting.
    if (file) imp().setAttributeValue(std::move(old));
    return file.status();
}

void RvcImpGeo::fields(FieldList& file) {
    // The attributes come first in the file, then the place; reading relies on the same order.
    RvcImpEnt::fields(file);
    file.value(storedLocation);
}

CxGePoint3d RvcDbGeo::location() const {
    assertReadEnabled();
    return imp().storedLocation;
}

void RvcDbGeo::setLocation(const CxGePoint3d& location) {
    if (location == imp().storedLocation) return;
    assertWriteEnabled();
    // The change is reported before the new place is stored, in the order that setters here keep.
    changed(Change::geometry);
    imp().storedLocation = location;
}

Crvx::ErrorStatus RvcDbGeo::transformGeometry(const CxGeMatrix3d& transform) {
    // Starts from the stored place, not from location(), which a derived class may answer
    // otherwise. A transform that leaves the point where it is ends in setLocation without a
    // change.
    setLocation(transform * imp().storedLocation);
    return Crvx::eOk;
}

void RvcDbRuntimeState::reset() {
    codeFile.clear();
    className.clear();
}
