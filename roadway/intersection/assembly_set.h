// Which assembly the regions of an intersection get.
//
// A set names one for each type of region, for four kinds of junctions: crossings and tees, where the main road or
// every road keeps its crown. Where it names none, regions get the "Null Assembly", which draws nothing.
#pragma once

#include "roadway/intersection/imp_intersection.h"

#include <map>

class RvcIntersectionAssemblySet {
public:
    /// Numbers of the files that sets are kept in.
    enum SetType : int32_t {
        crossingMainCrown = 0,
        crossingEveryCrown = 1,
        teeMainCrown = 2,
        teeEveryCrown = 3,
    };
    static SetType setTypeFor(QuadrantLayout layout, CrownMode crown);
    /// Whether junctions of this kind have such regions at all.
    static bool isAssemblySetRegionTypeAllowed(int32_t setType, int32_t regionType);

    struct ENTRY {
        std::string displayName, assemblyPath, assemblyName;
        bool isFromFile = false;  // the assembly comes from the drawing at the path
        bool hasAssembly = false; // otherwise the region gets the null assembly
    };
    /// Null: the set says nothing about such regions.
    const ENTRY* entryAt(int32_t setType, int32_t regionType) const;
    /// Every region that there can be gets the null assembly.
    void resetToDefaults();
    /// An assembly of the drawing.
    void setAssemblyName(int32_t setType, int32_t regionType, std::string name);

    struct Found {
        CxDbObjectId id;
        bool isImported = false; // it was not in the drawing before
    };
    /// The assembly in a drawing, which gets it when it has none of that name.
    Found getAssemblyId(int32_t setType, int32_t regionType, CxDbDatabase& drawing);

private:
    std::map<int32_t, std::map<int32_t, ENTRY>> entries_;
};
