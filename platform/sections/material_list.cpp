#include "platform/sections/material_list.h"

#include "platform/framework/resource_texts.h"
#include "platform/host/db/field_list.h"

#include <algorithm>

namespace {

template <class Items> auto* entryAt(Items& items, int32_t index) {
    return index >= 0 && index < std::ssize(items) ? &items[static_cast<size_t>(index)] : nullptr;
}

template <class Items> std::vector<std::string> namesIn(const Items& items) {
    std::vector<std::string> names;
    for (const auto& each : items)
        names.push_back(each.name);
    return names;
}

template <class Items> Crvx::ErrorStatus removeAt(Items* items, int32_t index) {
    if (!items || !entryAt(*items, index)) return Crvx::eInvalidInput;
    items->erase(items->begin() + index);
    return Crvx::eOk;
}

} // namespace

void RvcDbQuantityTakeoffCriteriaData::Entry::fields(FieldList& file) {
    file.value(name);
    file.value(condition);
}

void RvcDbQuantityTakeoffCriteriaData::Group::fields(FieldList& file) {
    file.value(name);
    file.list(surfaces);
}

void RvcDbQuantityTakeoffCriteriaData::MATERIAL_CRITERIA::fields(FieldList& file) {
    file.value(name);
    file.value(kind);
    file.value(cutFactor);
    file.value(fillFactor);
    file.value(reUseFactor);
    file.hardPointer(style);
    file.value(second);
    file.value(usesGroups);
    file.list(groups);
    file.list(corridorSurfaces);
    file.list(shapes);
}

std::vector<RvcDbQuantityTakeoffCriteriaData::Entry>
RvcDbQuantityTakeoffCriteriaData::MATERIAL_CRITERIA::surfaces() const {
    std::vector<Entry> all;
    for (const Group& group : groups)
        all.insert(all.end(), group.surfaces.begin(), group.surfaces.end());
    all.insert(all.end(), corridorSurfaces.begin(), corridorSurfaces.end());
    return all;
}

std::string RvcDbQuantityTakeoffCriteriaData::MATERIAL_CRITERIA::nameAs(Kind part) const {
    constexpr ResourceText inCut{1386, "RvcLand130"}, onFill{1387, "RvcLand130"};
    return name + resourceText(part == fill ? onFill : inCut);
}

const RvcDbQuantityTakeoffCriteriaData::MATERIAL_CRITERIA*
RvcDbQuantityTakeoffCriteriaData::getMaterialByIndex(int32_t material) const {
    return entryAt(materials, material);
}
RvcDbQuantityTakeoffCriteriaData::MATERIAL_CRITERIA*
RvcDbQuantityTakeoffCriteriaData::getMaterialByIndex(int32_t material) {
    return entryAt(materials, material);
}

std::vector<std::string> RvcDbQuantityTakeoffCriteriaData::materialNames() const { return namesIn(materials); }

std::vector<std::string> RvcDbQuantityTakeoffCriteriaData::surfaceNames(int32_t material) const {
    const auto* found = getMaterialByIndex(material);
    return found ? namesIn(found->surfaces()) : std::vector<std::string>();
}

std::vector<std::string> RvcDbQuantityTakeoffCriteriaData::groupSurfaceNames(int32_t material, int32_t group) const {
    const auto* found = getMaterialByIndex(material);
    const Group* inGroup = found ? entryAt(found->groups, group) : nullptr;
    return inGroup ? namesIn(inGroup->surfaces) : std::vector<std::string>();
}

std::vector<std::string> RvcDbQuantityTakeoffCriteriaData::shapeNames(int32_t material) const {
    const auto* found = getMaterialByIndex(material);
    return found ? namesIn(found->shapes) : std::vector<std::string>();
}

std::optional<int32_t> RvcDbQuantityTakeoffCriteriaData::condition(int32_t material, int32_t group,
                                                                   int32_t entry) const {
    const auto* found = getMaterialByIndex(material);
    if (!found) return {};
    const auto conditionIn = [entry](const std::vector<Entry>& entries) {
        const Entry* at = entryAt(entries, entry);
        return at ? std::optional(at->condition) : std::nullopt;
    };
    if (group == ofShape) return conditionIn(found->shapes);
    if (!found->usesGroups) return group == 0 ? conditionIn(found->surfaces()) : std::nullopt;
    const Group* inGroup = entryAt(found->groups, group);
    return inGroup ? conditionIn(inGroup->surfaces) : std::nullopt;
}

Crvx::ErrorStatus RvcDbQuantityTakeoffCriteriaData::removeSurface(int32_t material, int32_t group, int32_t entry) {
    auto* found = getMaterialByIndex(material);
    Group* inGroup = found ? entryAt(found->groups, group) : nullptr;
    return removeAt(inGroup ? &inGroup->surfaces : nullptr, entry);
}

Crvx::ErrorStatus RvcDbQuantityTakeoffCriteriaData::removeCorridorSurface(int32_t material, int32_t entry) {
    auto* found = getMaterialByIndex(material);
    return removeAt(found ? &found->corridorSurfaces : nullptr, entry);
}

Crvx::ErrorStatus RvcDbQuantityTakeoffCriteriaData::removeShape(int32_t material, int32_t entry) {
    auto* found = getMaterialByIndex(material);
    return removeAt(found ? &found->shapes : nullptr, entry);
}

void RvcDbQuantityTakeoffCriteriaData::setDefaults() {
    MATERIAL_CRITERIA earthworks{.name = "Earthworks", .kind = both};
    earthworks.groups = {{"", {{"Ground", below}, {"Formation", above}}}};
    materials = {earthworks};
}

void RvcDbQuantityTakeoffCriteriaData::fields(FieldList& file) {
    file.value(name);
    file.list(materials);
}

void MaterialBoundary::fields(FieldList& file) {
    file.value(condition);
    file.value(object);
    file.value(surfaceKey);
    file.value(name);
}

void MaterialResult::Group::fields(FieldList& file) {
    file.value(name);
    file.list(surfaces);
}

void MaterialResult::fields(FieldList& file) {
    file.value(material);
    file.list(groups);
    file.list(shapes);
}

void MaterialList::fields(FieldList& file) {
    file.value(name);
    file.softPointer(criteria);
    file.list(materials);
}
