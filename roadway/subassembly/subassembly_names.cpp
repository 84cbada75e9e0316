// Names of subassemblies, and finding subassemblies by name.
#include "platform/entities/land_entity.h"
#include "platform/framework/name_index.h"
#include "platform/framework/resource_texts.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/object_names.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

std::string RvcDbSubassembly::subassemblyName() const {
    assertReadEnabled();
    return imp().subassemblyName;
}

bool RvcDbSubassembly::isNameUnique(std::string_view name) const {
    if (!database()) return true;
    const auto& alike = ObjectNames::of(desc<RvcDbSubassembly>(), *database()).having(name); // but for letter case
    return std::ranges::none_of(alike, [&](CxDbObjectId id) {
        const auto other = open<RvcDbSubassembly>(id, Access::read);
        return id != objectId() && other && other->imp().subassemblyName == name;
    });
}

std::optional<std::string> RvcDbSubassembly::makeUniqueName(std::string_view name) const {
    std::string wanted = expandTemplate(name, *this);
    constexpr std::string_view unknownInBrackets = " (?\?\?)"; // as of the side of a subassembly that has none
    for (size_t at = wanted.find(unknownInBrackets); at != std::string::npos; at = wanted.find(unknownInBrackets))
        wanted.erase(at, unknownInBrackets.size());
    std::erase(wanted, '?');
    if (!isValidName(wanted)) {
        if (!subassemblyName().empty()) return {};
        constexpr ResourceText subassembly{1436};
        wanted = resourceText(subassembly);
    }
    if (imp().nameNumberingOff || !imp().assemblyId.isNull() || isNameUnique(wanted)) return wanted;
    return TakenNames(desc<RvcDbSubassembly>(), database(), objectId()).freeName(wanted);
}

bool RvcDbSubassembly::setSubassemblyName(std::string_view name) {
    std::optional<std::string> unique = makeUniqueName(name);
    if (!unique) return false;
    storeField(*this, imp().subassemblyName, std::move(*unique), Change::code);
    return true;
}

bool RvcDbSubassembly::isNameNumberingOff() const {
    assertReadEnabled();
    return imp().nameNumberingOff;
}

void RvcDbSubassembly::setNameNumberingOff(bool off) {
    assertWriteEnabled(false);
    imp().nameNumberingOff = off;
}

std::string RvcDbSubassembly::getLocalName() const {
    assertReadEnabled();
    return imp().localName;
}

void RvcDbSubassembly::setLocalName(const std::string& name) { storeField(*this, imp().localName, name, Change::code); }

NameIndex RvcDbSubassembly::collectSubassemblyNames(CxDbDatabase* database) {
    NameIndex names;
    for (const CxDbObjectId id : getAllSubassemblyIds(database))
        if (const auto subassembly = open<RvcDbSubassembly>(id, Access::read))
            names.add(subassembly->subassemblyName(), id);
    return names;
}

CxDbObjectId RvcDbSubassembly::findSubassemblyByName(std::string_view name, CxDbDatabase* database) {
    return collectSubassemblyNames(database).find(name);
}

int RvcDbSubassembly::counterGroup() const { return CounterGroup::subassemblies; }
