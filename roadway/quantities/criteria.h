// Criteria styles: which materials a drawing counts, by the names of the surfaces and shapes that bound them.
#pragma once

#include "platform/land/material_list.h"
#include "roadway/styles/roadway_style.h"

namespace styles {
inline constexpr StyleClass quantityCriteria{"RvcDbQuantityTakeoffCriteria", 286};
} // namespace styles

class RvcDbQuantityTakeoffCriteria : public RvcRoadwayStyle {
public:
    RvcDbQuantityTakeoffCriteria() : RvcRoadwayStyle(1416, 1003) {}

    const RvcDbQuantityTakeoffCriteriaData& data() const { return data_; }
    /// For a change, open for write.
    RvcDbQuantityTakeoffCriteriaData& editData();

    bool hasSurfaceGroups(int32_t material) const;
    /// See RvcDbQuantityTakeoffCriteriaData::condition.
    std::optional<int32_t> queryCriteriaData(int32_t material, int32_t group, int32_t entry) const;
    Crvx::ErrorStatus removeSurfaceName(int32_t material, int32_t group, int32_t name);
    Crvx::ErrorStatus removeCorridorSurfaceName(int32_t material, int32_t name);
    Crvx::ErrorStatus removeCorridorShapeName(int32_t material, int32_t name);

    /// Factors belong to the material that the context names first.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    /// Which attribute counts the names that a template makes.
    uint32_t getNameCounterAttribute(uint32_t nameTemplate) const;

    /// The drawing's, else the working one.
    CxDbDatabase* criteriaDatabase() const;
    void initStyleDefaults() override;
    void collectStyleReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;

    static CxDbObjectId getCriteriaCollection(CxDbDatabase* database, bool create);
    static CxDbObjectId getDefaultCriteriaId(CxDbDatabase* database, bool create);
    /// Null: there is none of this name. Makes nothing.
    static CxDbObjectId lookupInCriteriaCollection(std::string_view name, CxDbDatabase* database);

private:
    RvcDbQuantityTakeoffCriteriaData data_;
};
