#include "roadway/styles/code_set_style_data.h"

#include "platform/framework/relations.h"
#include "platform/host/db/field_list.h"
#include "roadway/sections/code_names.h"

void RvcCodeStyleEntry::fields(FieldList& file, ElementKind kind, std::string code) {
    if (file.reading()) *this = {};
    file.valueAs<int32_t>(kind);
    fileCodeName(file, code);
    file.value(description);
    file.hardPointer(styleId);
    file.hardPointer(labelStyleId);
    if (file.version() >= 434) file.hardPointer(featureLineStyleId);
    if (file.version() < 191) file.value(false); // no longer used
    file.map(keyedIds, [&](uint32_t& key, CxDbObjectId& id) {
        file.value(key);
        file.hardPointer(id);
    });
    if (file.version() >= 567) {
        file.hardPointer(areaStyleId);
        file.hardPointer(areaMaterialId);
    }
    file.valueSince(715, payItems, {});
    file.valueSince(1106, extraText, "");
}

// ---- One kind

const RvcCodeStyleEntry* RvcCodeStyles::find(std::string_view code) const {
    const auto entry = codes.find(code);
    return entry == codes.end() ? nullptr : &entry->second;
}

const RvcCodeStyleEntry& RvcCodeStyles::styleOf(std::string_view code) const {
    const RvcCodeStyleEntry* entry = find(code);
    return entry ? *entry : unmatched;
}

std::vector<CxDbObjectId> RvcCodeStyles::styleIdsOf(const CodeList& elementCodes) const {
    if (elementCodes.empty()) return {noCode.styleId};
    std::vector<CxDbObjectId> ids;
    for (const std::string& code : elementCodes)
        ids.push_back(styleOf(code).styleId);
    return ids;
}

bool RvcCodeStyles::add(std::string_view code, RvcCodeStyleEntry entry) {
    return !code.empty() && codes.try_emplace(std::string(code), std::move(entry)).second;
}

bool RvcCodeStyles::rename(std::string_view oldCode, std::string_view newCode) {
    const auto entry = codes.find(oldCode);
    if (newCode.empty() || entry == codes.end() || codes.contains(newCode)) return false;
    auto node = codes.extract(entry);
    node.key() = newCode;
    codes.insert(std::move(node));
    return true;
}

std::set<std::string> RvcCodeStyles::codesWith(Id field) const {
    std::set<std::string> with;
    for (const auto& [code, entry] : codes)
        if (!(entry.*field).isNull()) with.insert(code);
    return with;
}

void RvcCodeStyles::setAll(Id field, CxDbObjectId id) {
    noCode.*field = unmatched.*field = id;
    for (auto& [code, entry] : codes)
        entry.*field = id;
}

// ---- The set

void RvcRoadwayStyleSetData::merge(const RvcRoadwayStyleSetData& other, bool overwrite) {
    for (const ElementKind kind : elementKinds) {
        RvcCodeStyles& mine = of(kind);
        const RvcCodeStyles& theirs = other.of(kind);
        if (overwrite) {
            mine.noCode = theirs.noCode;
            mine.unmatched = theirs.unmatched;
        }
        for (const auto& [code, entry] : theirs.codes)
            if (const auto [place, isNew] = mine.codes.try_emplace(code, entry); !isNew && overwrite)
                place->second = entry;
    }
}

void RvcRoadwayStyleSetData::collectStyleReferences(ReferenceCollector& references) const {
    for (const ElementKind kind : elementKinds) {
        const auto add = [&](const RvcCodeStyleEntry& entry) {
            references.add(entry.styleId);
            references.add(entry.labelStyleId);
            if (kind == ElementKind::point) references.add(entry.featureLineStyleId);
            if (kind != ElementKind::link) return;
            references.add(entry.areaStyleId);
            references.add(entry.areaMaterialId);
        };
        add(of(kind).noCode);
        add(of(kind).unmatched);
        for (const auto& [code, entry] : of(kind).codes)
            add(entry);
    }
}

void RvcRoadwayStyleSetData::fields(FieldList& file) {
    for (const ElementKind kind : elementKinds)
        of(kind).noCode.fields(file, kind, {});
    if (file.version() >= 187)
        for (const ElementKind kind : elementKinds)
            of(kind).unmatched.fields(file, kind, {});
    for (const ElementKind kind : elementKinds)
        file.map(of(kind).codes, [&](std::string& code, RvcCodeStyleEntry& entry) {
            fileCodeName(file, code);
            entry.fields(file, kind, code);
        });
}

void passOverOwnStyle(FieldList& file) {
    file.value(false);
    file.value(RvcRoadwayStyleSetData());
}
