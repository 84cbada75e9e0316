// What earthworks are made of: materials, and the surfaces and corridor shapes that bound each of them.
//
// A criteria style holds such a list by names only. For the lines of a sample line group its names are tied to what the
// group samples (`MaterialResult`); from these `earthwork.h` computes areas and volumes.
#pragma once

#include "platform/common/guid.h"
#include "platform/sections/sampled_object.h"

#include <string>
#include <vector>

class RvcDbQuantityTakeoffCriteriaData {
public:
    /// What of a section belongs to a material. `both` is computed as a cut and as a fill; a structure has volumes of
    /// its own and no samples.
    enum Kind : int32_t { cut = 1, fill = 2, both = 3, structure = 4 };
    /// On which side of a boundary the material lies. Of a shape: whether its area is added or taken away.
    enum Condition : int32_t { below = 0, above = 1, added = 2, takenAway = 3 };
    static bool isUpperBound(int32_t condition) { return condition == below || condition == added; }
    /// Stands for the group index when the condition of a shape is asked.
    static constexpr int32_t ofShape = -1;

    struct Entry {
        std::string name;
        int32_t condition = below;

        bool operator==(const Entry&) const = default;
        void fields(FieldList& file);
    };
    struct Group {
        std::string name;
        std::vector<Entry> surfaces;

        bool operator==(const Group&) const = default;
        void fields(FieldList& file);
    };
    struct MATERIAL_CRITERIA {
        std::string name;
        int32_t kind = cut;
        double cutFactor = 1, fillFactor = 1, reUseFactor = 1;
        CxDbObjectId style;  // of its areas in sections
        uint64_t second = 0; // carried for the commands of the product
        bool usesGroups = false;
        std::vector<Group> groups; // without groups: one without a name
        std::vector<Entry> corridorSurfaces, shapes;

        bool operator==(const MATERIAL_CRITERIA&) const = default;
        /// The surfaces of all groups, then those of corridors.
        std::vector<Entry> surfaces() const;
        /// What the cut or the fill of a material that is both is called.
        std::string nameAs(Kind part) const;
        void fields(FieldList& file);
    };

    std::string name;
    std::vector<MATERIAL_CRITERIA> materials;

    /// The material at an index; null outside the list.
    const MATERIAL_CRITERIA* getMaterialByIndex(int32_t material) const;
    MATERIAL_CRITERIA* getMaterialByIndex(int32_t material);

    /// The condition of an entry. Without groups surfaces count through, those of corridors last. None: no such place.
    std::optional<int32_t> condition(int32_t material, int32_t group, int32_t entry) const;

    // Removing an entry moves the later ones of its list up. eInvalidInput and unchanged: there is no such place.
    Crvx::ErrorStatus removeSurface(int32_t material, int32_t group, int32_t entry);
    Crvx::ErrorStatus removeCorridorSurface(int32_t material, int32_t entry);
    Crvx::ErrorStatus removeShape(int32_t material, int32_t entry);

    /// Fills in what a new drawing begins with: earthworks between the ground and the formation.
    void setDefaults();

    // For other modules: names in the order of their lists, none where there is no such material or group
    std::vector<std::string> materialNames() const;
    std::vector<std::string> surfaceNames(int32_t material) const;
    std::vector<std::string> groupSurfaceNames(int32_t material, int32_t group) const;
    std::vector<std::string> shapeNames(int32_t material) const;

    bool operator==(const RvcDbQuantityTakeoffCriteriaData&) const = default;
    void fields(FieldList& file);
};

/// A boundary of a material, tied to what a sample line group samples.
struct MaterialBoundary {
    int32_t condition = RvcDbQuantityTakeoffCriteriaData::below;
    RvcSampledObjectRef object;
    Guid surfaceKey;  // of a corridor surface, within its corridor
    std::string name; // the code of a shape; of a surface what criteria call it

    bool operator==(const MaterialBoundary&) const = default;
    void fields(FieldList& file);
};

struct MaterialResult {
    struct Group {
        std::string name;
        std::vector<MaterialBoundary> surfaces;

        bool operator==(const Group&) const = default;
        void fields(FieldList& file);
    };
    RvcDbQuantityTakeoffCriteriaData::MATERIAL_CRITERIA material; // names, kind, factors and style
    std::vector<Group> groups;
    std::vector<MaterialBoundary> shapes;

    bool operator==(const MaterialResult&) const = default;
    void fields(FieldList& file);
};

/// The materials that a sample line group reports under one name.
struct MaterialList {
    std::string name;
    CxDbObjectId criteria;
    std::vector<MaterialResult> materials;

    bool operator==(const MaterialList&) const = default;
    void fields(FieldList& file);
};
