/*
 * Keeps named objects in dictionaries and stores the tables, their records and the settings of a
 * drawing. A dictionary maps a key made from the name to the name as written and the object.
 * Entries of erased objects stay in the map, and lookups pass over them, so that undo can bring
 * them back. A record has its name twice: `name` may be changed freely, `listedAs_` is what its
 * table knows, and `subClose` brings the two together. Blocks add a drawing order on top of the
 * objects they own.
 */
#include "platform/host/db/tables.h"

#include "platform/common/numbered_text.h"
#include "platform/common/text.h"
#include "platform/host/db/block_reference.h"
#include "platform/host/db/object_keeper.h"

#include <algorithm>
#include <unordered_set>

std::string ObjectDictionary::key(std::string_view name) const {
    return ignoresCase_ ? upperCase(name) : std::string(name);
}

CxDbObjectId ObjectDictionary::find(std::string_view name) const {
    assertReadEnabled();
    const auto found = entries_.find(key(name));
    return found != entries_.end() && found->second.object.isAlive() ? found->second.object : CxDbObjectId();
}

OpenedObject ObjectDictionary::setObject(std::string_view name, std::unique_ptr<CxDbObject> object) {
    if (!database()) return {nullptr, Crvx::eNoDatabase};
    assertWriteEnabled();
    // Both names are set alike, so that closing the record does not look like a renaming.
    if (auto* record = dynamic_cast<TableRecord*>(object.get())) record->name = record->listedAs_ = name;
    // The new object is added before the earlier one is erased. If that one refuses, the new one
    // is erased and closed again and the entry stays as it was; the map changes only when nothing
    // can fail any more.
    const OpenedObject added = ObjectKeeper::add(*database(), std::move(object), objectId(), false);
    if (!added.object) return added;
    if (auto earlier = open<CxDbObject>(find(name), Access::write))
        if (const auto refused = earlier->erase()) {
            added.object->erase();
            closeObject(*added.object, Access::write);
            return {nullptr, refused};
        }
    entries_[key(name)] = {std::string(name), added.object->objectId()};
    return added;
}

std::string ObjectDictionary::freeName(const std::string& wanted) const {
    std::string name = wanted;
    // Counts up from 1 until no living object has the name; that of an erased one is free.
    for (int number = 1; !find(name).isNull(); ++number)
        name = numbered(wanted, number);
    return name;
}

std::vector<std::pair<std::string, CxDbObjectId>> ObjectDictionary::entries() const {
    assertReadEnabled();
    std::vector<std::pair<std::string, CxDbObjectId>> living;
    for (const auto& [key, entry] : entries_)
        if (entry.object.isAlive()) living.emplace_back(entry.name, entry.object);
    return living;
}

void ObjectDictionary::fields(FieldList& file) {
    CxDbObject::fields(file);
    file.value(ignoresCase_);
    if (file.writing() && file.kind() != FilerKind::undo) { // undo may bring erased ones back
        // Works on a copy, so that saving leaves the entries of erased objects in place for undo.
        auto living = entries_;
        std::erase_if(living, [](const auto& each) { return !each.second.object.isAlive(); });
        file.map(living);
    } else
        file.map(entries_);
}

void ObjectDictionary::Entry::fields(FieldList& file) {
    file.value(name);
    file.hardPointer(object);
}

std::string ObjectDictionary::nameOf(CxDbObjectId object) const {
    // Goes through all entries, as the map is ordered by name only, and finds erased objects too.
    const auto found = std::ranges::find(entries_, object, [](const auto& each) { return each.second.object; });
    return found == entries_.end() ? std::string() : found->second.name;
}

CxDbObjectId ObjectDictionary::counterpartOf(const CxDbObject& source) {
    // Looks up the name that the source has in its own dictionary and takes the object of that
    // name here. Where there is none, an empty container of the same kind is made; the answer is
    // null when the source has no name or offers no container.
    const auto theirs = open<ObjectDictionary>(source.ownerId(), Access::read);
    const std::string name = theirs ? theirs->nameOf(source.objectId()) : std::string();
    if (const CxDbObjectId existing = find(name); !existing.isNull()) return existing;
    auto container = name.empty() ? nullptr : source.emptyOne();
    return container ? set(name, std::move(container))->objectId() : CxDbObjectId();
}

void ObjectDictionary::adopt(CxDbObject& object, const std::string& wanted) {
    const std::string name = freeName(wanted);
    if (name.empty()) return;
    assertWriteEnabled();
    entries_[key(name)] = {name, object.objectId()};
    if (auto* record = dynamic_cast<TableRecord*>(&object)) record->name = record->listedAs_ = name;
}

bool ObjectDictionary::rename(CxDbObjectId object, const std::string& name) {
    const CxDbObjectId holder = find(name);
    // The object itself may hold the name, so "Walls" can become "WALLS" where case is ignored.
    if (!holder.isNull() && holder != object) return false;
    assertWriteEnabled();
    // The old entry goes first: both names can have the same key, and erasing afterwards would
    // remove the new one.
    std::erase_if(entries_, [&](const auto& each) { return each.second.object == object; });
    entries_[key(name)] = {name, object};
    return true;
}

void TableRecord::fields(FieldList& file) {
    CxDbObject::fields(file);
    file.value(name);
    // What was read is what the table lists, so no renaming is due at the next closing.
    if (file.reading()) listedAs_ = name;
}

Crvx::ErrorStatus TableRecord::subClose() {
    // If the table cannot be opened, both names stay different and the next closing tries again.
    // If it refuses the name, the record goes back to the listed one.
    if (name != listedAs_)
        if (auto table = open<ObjectDictionary>(ownerId(), Access::write)) {
            if (table->rename(objectId(), name))
                listedAs_ = name;
            else
                name = listedAs_;
        }
    return CxDbObject::subClose();
}

void LayerRecord::fields(FieldList& file) {
    TableRecord::fields(file);
    file.value(colour);
    file.hardPointer(linetype);
    file.value(lineweight);
    file.value(off);
    file.value(frozen);
    file.value(locked);
}

void LinetypeRecord::fields(FieldList& file) {
    TableRecord::fields(file);
    file.list(dashes);
}

void TextStyleRecord::fields(FieldList& file) {
    TableRecord::fields(file);
    file.value(font);
}

void CxDbMaterial::fields(FieldList& file) {
    TableRecord::fields(file);
    file.value(colour);
}

CxDbObjectIdArray CxDbBlockTableRecord::entities() const {
    assertReadEnabled();
    return livingOf(ownedObjects());
}

void CxDbBlockTableRecord::moveToTop(const CxDbObjectIdArray& entities) {
    assertWriteEnabled();
    // Takes out those that are raised already, so that each moves to the end instead of standing
    // there twice.
    std::erase_if(onTop_, [&](CxDbObjectId id) { return std::ranges::count(entities, id) != 0; });
    onTop_.insert(onTop_.end(), entities.begin(), entities.end());
}

CxDbObjectIdArray CxDbBlockTableRecord::drawOrder() const {
    CxDbObjectIdArray order = entities();
    // With entities 1, 2, 3, 4 and 2, 1 on top, the order becomes 3, 4, 2, 1. Erased ones may
    // still be in `onTop_` and are left out at the end.
    const std::unordered_set<CxDbObjectId> raised(onTop_.begin(), onTop_.end());
    std::erase_if(order, [&](CxDbObjectId id) { return raised.contains(id); });
    std::ranges::copy_if(onTop_, std::back_inserter(order), &CxDbObjectId::isAlive);
    return order;
}

bool CxDbBlockTableRecord::isAbove(CxDbObjectId entity, CxDbObjectId other) const {
    assertReadEnabled();
    const auto raised = std::ranges::find(onTop_, entity), otherRaised = std::ranges::find(onTop_, other);
    if (raised == onTop_.end() && otherRaised == onTop_.end()) return entity > other; // the later one
    // A raised entity is above every one that is not; of two raised ones the later in the list
    // wins. An entity is not above itself.
    return raised != onTop_.end() && (otherRaised == onTop_.end() || raised > otherRaised);
}

CxDbObjectIdArray CxDbBlockTableRecord::references() const {
    // The block keeps no list of its references, so each call searches the whole drawing and opens
    // every one of them.
    CxDbObjectIdArray found = objectsOf<BlockReference>(database());
    std::erase_if(found, [&](CxDbObjectId id) { return open<BlockReference>(id, Access::read)->block != objectId(); });
    return found;
}

void CxDbBlockTableRecord::fields(FieldList& file) {
    TableRecord::fields(file);
    // Soft, because the list only orders entities; owning them is recorded elsewhere.
    file.softPointers(onTop_);
}

void DrawingSettings::fields(FieldList& file) {
    CxDbObject::fields(file);
    // The order of `tables` is the order in storage, so moving a member there changes what is read
    // into which table.
    for (const auto table : tables)
        file.hardPointer(this->*table);
    for (CxDbObjectId* id : {&modelSpace, &paperSpace, &currentLayer, &currentTextStyle, &currentMaterial})
        file.hardPointer(*id);
    file.value(modelSpaceCurrent);
    file.value(showsLineweights);
}
