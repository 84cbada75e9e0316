// Which assembly the regions of an intersection get.
//
// A set names one for each type of region, for four kinds of junctions: crossings and tees, where the main road or
// every road keeps its crown. Where it names none, regions get the "Null Assembly", which draws nothing.
//
// A set is kept in an XML file, in one folder with a drawing for each assembly. These drawings come into the drawing at
// work when their assemblies are first needed.
#pragma once

#include "platform/files/filename.h"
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
    /// What the set says about a type of region; null when it says nothing.
    const ENTRY* entryAt(int32_t setType, int32_t regionType) const;
    /// The name of a region's assembly: "Null Assembly" when it has none, "" when the set says nothing.
    std::string getAssemblyName(int32_t setType, int32_t regionType) const;
    /// Gives every region that there can be the null assembly.
    void resetToDefaults();
    /// Gives regions of a type an assembly of the drawing.
    void setAssemblyName(int32_t setType, int32_t regionType, std::string name);

    struct Found {
        CxDbObjectId id;
        bool isImported = false; // it was not in the drawing before
    };
    /// Finds the assembly for a type of region in a drawing, which gets it when it has none of that name.
    Found getAssemblyId(int32_t setType, int32_t regionType, CxDbDatabase& drawing);
    /// Makes the assembly for regions that have none.
    static CxDbObjectId createNullAssembly(CxDbDatabase& drawing, const CxGePoint3d& location);

    // ---- Files
    RvcFilename filePath; // of the file that keeps the set
    /// Reads the set from its file. Entries whose drawing lacks the assembly get the null assembly; with
    /// `confirmIncomplete` the user is asked whether to take such a set. False: the set is as it was.
    bool loadFromXml(bool confirmIncomplete);
    /// Writes the set and, beside it, the drawings of its assemblies; old ones stay. A variable in the path is kept in
    /// the file, so that the folder may move. False: not all was written, and an old file of the set is still whole.
    bool saveToXml(const RvcFilename& file) const;
    static bool IsAssemblySetFile(const RvcFilename& file);
    /// Whether one file comes before another by name, where runs of digits count as numbers.
    static bool CompareFileNamesLogical(const RvcFilename& a, const RvcFilename& b);
    /// Lists the files of assembly sets in a folder, "Set 2" before "Set 10".
    static std::vector<RvcFilename> FindAssemblySetFiles(const RvcFilename& folder);
    /// Lists the sets that come with the product, first the one for the side to which traffic keeps in the working
    /// drawing.
    static std::vector<RvcFilename> FindDefaultAssemblySetFiles();
    /// The name of the file that comes with the product for a side of traffic.
    static std::string stockFileFor(IntersectionType traffic);

    // ---- What the user has chosen
    static std::string GetCurrentAssemblySetPath();
    static bool DrawingHasAssembly(const RvcFilename& drawing, std::string_view assembly);

    // ---- What only other modules call
    std::string getDisplayName(int32_t setType, int32_t regionType) const;
    static void SetCurrentAssemblySetPath(const std::string& path);
    /// The folder of the current set, else the default one.
    static RvcFilename GetAssemblySetFolder();

private:
    CxDbObjectId import(CxDbDatabase& drawing, const RvcFilename& file, std::string_view name, bool modelSpaceOnly);
    void placeImportedAssembly(CxDbObjectId assembly);

    std::map<int32_t, std::map<int32_t, ENTRY>> entries_;
    std::optional<CxGePoint3d> nextPlace_; // above the assembly that was imported last; none: nothing was imported yet
    bool hasPlaced_ = false;
};

/// The folder of the assemblies that come with the product, by the units of the working drawing. The variable in it is
/// left as it is.
std::string GetDefaultAssembliesFolder();
