// Criteria styles: which materials a drawing counts, by the names of the surfaces and shapes that bound them.
#pragma once

#include "platform/sections/material_list.h"
#include "roadway/styles/roadway_style.h"

namespace styles {
inline constexpr StyleClass quantityCriteria{"RvcDbQuantityTakeoffCriteria", 286};
} // namespace styles

class RvcDbQuantityTakeoffCriteria : public RvcRoadwayStyle {
public:
    RvcDbQuantityTakeoffCriteria() : RvcRoadwayStyle({1416}, {1003}) {}

    const RvcDbQuantityTakeoffCriteriaData& data() const { return data_; }
    /// The materials for a change; needs the style open for write.
    RvcDbQuantityTakeoffCriteriaData& editData();

    /// Answers for the style and its materials; a factor belongs to the material that the context names first.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;

    /// The drawing of the style; without one the working drawing.
    CxDbDatabase* criteriaDatabase() const;
    void initStyleDefaults() override;
    void collectStyleReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;

    /// Gives the assembly styles back their class that old drawings hold as criteria.
    static void convertAssemblyStyles(CxDbDatabase& drawing);

    static CxDbObjectId getDefaultCriteriaId(CxDbDatabase* database, bool create);

    // ---- What only other modules call
    bool hasSurfaceGroups(int32_t material) const;
    /// The condition of a surface in a material, see RvcDbQuantityTakeoffCriteriaData::condition.
    std::optional<int32_t> queryCriteriaData(int32_t material, int32_t group, int32_t entry) const;
    Crvx::ErrorStatus removeSurfaceName(int32_t material, int32_t group, int32_t name);
    Crvx::ErrorStatus removeCorridorSurfaceName(int32_t material, int32_t name);
    Crvx::ErrorStatus removeCorridorShapeName(int32_t material, int32_t name);
    /// The attribute that counts the names which a template makes.
    uint32_t getNameCounterAttribute(uint32_t nameTemplate) const;
    static CxDbObjectId getCriteriaCollection(CxDbDatabase* database, bool create);
    /// Finds a style by its name, and makes none; null when there is none of this name.
    static CxDbObjectId lookupInCriteriaCollection(std::string_view name, CxDbDatabase* database);

private:
    bool isAssemblyStyle() const;

    RvcDbQuantityTakeoffCriteriaData data_;
};
