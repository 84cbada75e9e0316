// How the points, links and shapes of cross-sections look, by their codes.
#pragma once

#include "platform/host/db/object_id.h"
#include "platform/sections/pay_item.h"
#include "roadway/sections/elements.h"

#include <array>
#include <map>
#include <set>

class ReferenceCollector;

/// The description and the styles of one code. An id that is null is not set.
struct RvcCodeStyleEntry {
    std::string description;
    std::string extraText; // goes with solids that are exported
    CxDbObjectId styleId, labelStyleId;
    CxDbObjectId featureLineStyleId; // for points
    // For links: what fills the areas that they form from station to station, and their material in shaded views
    CxDbObjectId areaStyleId, areaMaterialId;
    std::vector<RvcPayItemId> payItems;
    std::map<uint32_t, CxDbObjectId> keyedIds; // kept for others

    bool operator==(const RvcCodeStyleEntry&) const = default;
    /// Files the entry, and before it also its kind and its code, which whoever reads it knows already.
    void fields(FieldList& file, ElementKind kind, std::string code);
};

/// The codes of one kind of elements, compared exactly.
struct RvcCodeStyles {
    RvcCodeStyleEntry noCode;    // for elements without a code
    RvcCodeStyleEntry unmatched; // for codes that are not listed
    std::map<std::string, RvcCodeStyleEntry, std::less<>> codes;

    /// The entry of a code; null when it is not listed.
    const RvcCodeStyleEntry* find(std::string_view code) const;
    /// The entry that a code is drawn with: an element looks like each of its codes.
    const RvcCodeStyleEntry& styleOf(std::string_view code) const;
    /// The styles that an element is drawn with, for all its codes or for having none.
    std::vector<CxDbObjectId> styleIdsOf(const CodeList& elementCodes) const;
    /// Adds a code; false for an empty code and for one that is listed.
    bool add(std::string_view code, RvcCodeStyleEntry entry);

    using Id = CxDbObjectId RvcCodeStyleEntry::*;
    /// The listed codes that have such a style.
    std::set<std::string> codesWith(Id field) const;
    /// Sets a style for codes that are listed and for all others.
    void setAll(Id field, CxDbObjectId id);

    bool operator==(const RvcCodeStyles&) const = default;

    // ---- What only other modules call
    bool rename(std::string_view oldCode, std::string_view newCode);
};

/// The styles of a code set, as a value: copies have entries of their own.
class RvcRoadwayStyleSetData {
public:
    RvcCodeStyles& of(ElementKind kind) { return kinds_.of(kind); }
    const RvcCodeStyles& of(ElementKind kind) const { return kinds_.of(kind); }

    /// Collects the styles that elements and feature lines are drawn with.
    void collectStyleReferences(ReferenceCollector& references) const;

    bool operator==(const RvcRoadwayStyleSetData&) const = default;
    void fields(FieldList& file);

    // ---- What only other modules call
    /// Takes over codes that only the other has. With overwrite also its defaults and its entries for common codes.
    void merge(const RvcRoadwayStyleSetData& other, bool overwrite);

private:
    ByElementKind<RvcCodeStyles> kinds_;
};

/// Reads past the styles that corridors and assemblies held themselves before version 180; since then they name a code
/// set style of the drawing.
void passOverOwnStyle(FieldList& file);
