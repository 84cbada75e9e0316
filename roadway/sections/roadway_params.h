// The parameters that a subassembly runs with.
#pragma once

#include "platform/common/copy_on_write.h"
#include "platform/subassemblycode/parameters.h"

#include <algorithm>

/// Named values of ten kinds. They are the same at nearly every station of a corridor, so copies share them until one
/// is changed. What `getParam`, `addParam` and the maps for changing give out is to be written to before the set is
/// copied.
///
/// A usage selector admits the values of that usage; 0 and 3 admit all of them.
class RvcVantrelRoadwayParams {
public:
    RvcVantrelRoadwayParams() = default;

    bool isEmpty(uint32_t selector = Usage::both) const { return values_->isEmpty(selector); }
    size_t paramCount(uint32_t selector = Usage::both) const { return values_->count(selector); }
    const RvcVantrelScriptParamMap& map(ParamKind kind) const { return values_->map(kind); }
    /// Whether any of the parameters aims at the object.
    bool refersTo(const SoughtObject& object) const {
        return std::ranges::any_of(targetKinds, [&](ParamKind kind) { return map(kind).refersTo(object); });
    }

    /// The value with a name and kind; null when there is none.
    const RvcVantrelParamValue* findParam(std::string_view name, ParamKind kind) const {
        return values_->find(name, kind);
    }
    RvcVantrelParamValue* getParam(std::string_view name, ParamKind kind);
    /// Gives the value that is there, or a new one; null for a kind that does not exist.
    RvcVantrelParamValue* addParam(std::string_view name, ParamKind kind);
    bool deleteParam(std::string_view name, ParamKind kind);

    void clear(uint32_t selector = Usage::both);
    void clear(ParamKind kind, uint32_t selector);
    /// Takes over the admitted values of the other set: they replace values of the same name, or are added.
    void mergeParams(const RvcVantrelRoadwayParams& other, uint32_t selector = Usage::both);

    /// Shares the values with equal sets, see CopyOnWrite.
    void shareRepeated() { values_.shareRepeated(); }

    bool operator==(const RvcVantrelRoadwayParams&) const = default;
    void fields(FieldList& file);

    // ---- What only other modules call
    // The lists of objects to aim at: the primary ones for elevations, the secondary ones for offsets
    size_t primaryParamCount() const { return map(ParamKind::elevationTargets).values().size(); }
    size_t secondaryParamCount() const { return map(ParamKind::offsetTargets).values().size(); }
    RvcVantrelScriptParamMap& primaryParamMap() { return values_.write().map(ParamKind::elevationTargets); }
    RvcVantrelScriptParamMap& secondaryParamMap() { return values_.write().map(ParamKind::offsetTargets); }
    void clearPrimaryParams(uint32_t selector) { clear(ParamKind::elevationTargets, selector); }
    void clearSecondaryParams(uint32_t selector) { clear(ParamKind::offsetTargets, selector); }

private:
    CopyOnWrite<RvcVantrelParams> values_;
};
