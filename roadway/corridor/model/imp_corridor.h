// The data of a corridor, and the work on it.
//
// A corridor is a list of baselines; each runs along an alignment and a profile and is cut into regions; each region
// applies one assembly at its stations and keeps the results. The records have headers of their own: baseline.h,
// region.h, offset_baseline.h, station_map.h.
//
// Operations here assert nothing. Those that change what is built mark it out of date and record that mark for undo;
// the change itself is recorded by the member of RvcDbCorridor with the same name. Baselines and regions are addressed
// by their places. Without a record there the answer is false, null or nothing, and nothing changes.
//
// One source file a topic, in the room of that topic.
#pragma once

#include "platform/base/entity.h"
#include "platform/host/ge/matrix.h"
#include "roadway/corridor/model/station_range.h"

#include <limits>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

class RvcDbCorridor;
struct AddedStation;

/// How much has to be built again: of the corridor, of a baseline or of a region.
enum class BuildState : uint32_t {
    upToDate = 0,
    partly = 1, // a corridor: some baselines; a baseline: the regions that are not up to date
    outOfDate = 2,
};

enum class CodeKind : uint32_t { point = 1, link = 2, shape = 3 };

class RvcImpCorridor : public RvcImpEnt {
public:
    struct BASELINE;
    struct ASSEMBLY_INFO; // a region
    struct ASSEMBLY_STATIONS;
    struct OFFSET_BASELINE_INFO;
    class ROADWAY_STATE_DATA_AT_STATIONS;
    struct BASELINE_FEATURE_LINES;
    struct SURFACE_DEFINITION;
    struct MASK_DEFINITION;
    struct SLOPEPATTERN_DEFINITION;

    /// Where cross-sections that would cross each other end in one point: on one side, between two stations.
    struct STATION_RECORD {
        double station = 0;
        double start = std::numeric_limits<double>::max(), end = std::numeric_limits<double>::min();
        CxGePoint2d point;
        bool flag1 = false, flag2 = false, flag3 = false;
        bool fromAlignment = false, landFlag = false; // not filed
    };
    /// A stretch of an alignment that is given such a point.
    struct POINT_RECORD {
        CxGePoint3d point;
        double start = 0, end = 0;
        CxDbObjectId alignmentId;
        std::vector<double> stations; // the geometry stations in between; not filed
    };

    RvcImpCorridor();
    ~RvcImpCorridor() override;

    // ---- The data
    std::vector<BASELINE> baselines;
    StationReferenceKind stationReferenceKind = StationReferenceKind::geometryLocations; // of all its stations
    BuildState state = BuildState::upToDate;
    bool rebuildAutomatic = false;              // otherwise a change only marks the corridor out of date
    std::set<CxDbObjectId> modifiedAssemblyIds; // their regions are to be applied again
    CxDbObjectId styleId, codeSetStyleId;
    std::set<std::string> pointCodesOff, linkCodesOff, shapeCodesOff;
    CxDbObjectId auxiliaryObjectId; // not filed
    bool optionFlagA = false;       // for transitions
    uint32_t optionWord = 0;        // for transitions, zero or not
    double surfaceSettingValue = 0;
    CxGePoint3d extentsMin, extentsMax;
    /// By the alignment of a baseline, then by station. Only the first map is filed.
    using StationRecords = std::map<CxDbObjectId, std::map<double, STATION_RECORD>>;
    StationRecords stationRecords, singleStationRecords;
    bool hasOldStationRecords = false; // read from an older drawing: compute them before the next use
    std::vector<POINT_RECORD> pointRecords;

    // ---- The corridor
    /// The owner; null without one.
    RvcDbCorridor* corridor() const;
    /// Drawings that leave out what can be computed again say so.
    bool isAttributeOptionSet() const;
    /// Styles that are null become the drawing's defaults.
    void ensureDefaultStyles();
    bool isCodeOn(CodeKind kind, const std::string& code) const;
    void setCodeOn(CodeKind kind, const std::string& code, bool on);
    /// 3: there is no such object. Point codes that form feature lines take the styles of the set; without `overwrite`
    /// only those that have none.
    Crvx::ErrorStatus setCodeSetStyleId(CxDbObjectId style, bool overwrite);
    Crvx::ErrorStatus setAuxiliaryObjectId(CxDbObjectId object);

    // ---- What is out of date
    /// The baseline is to be built as a whole, and so some of the corridor.
    void markBaselineOutOfDate(uint32_t baseline);
    /// A baseline that is to be built as a whole stays so when only some of its regions are.
    void setBaselineStateWithUndo(uint32_t baseline, BuildState state);
    /// After a change of the structure: the baseline and the corridor as a whole.
    void structureChanged(uint32_t baseline);

    // ---- Baselines
    uint32_t baselineCount() const;
    BASELINE* baselineAt(uint32_t baseline);
    const BASELINE* baselineAt(uint32_t baseline) const;
    std::optional<uint32_t> baselineIndexFromGuid(const Guid& guid) const;
    /// Regions that are shown, of a baseline that is enabled.
    uint32_t shownRegionCount(uint32_t baseline) const;
    uint32_t totalShownRegionCount() const;
    uint32_t addBaseline(CxDbObjectId source, CxDbObjectId profile, const Guid& guid, bool isFeatureLine);
    bool deleteBaseline(uint32_t baseline);
    /// True when any was there.
    bool deleteBaselines(const std::vector<Guid>& guids);
    bool setBaselineSource(uint32_t baseline, CxDbObjectId source, bool isFeatureLine);
    bool setBaselineProfileId(uint32_t baseline, CxDbObjectId profile);
    bool setBaselineName(uint32_t baseline, const std::string& name);
    bool setBaselineGuid(uint32_t baseline, const Guid& guid);
    bool setBaselineEnabled(uint32_t baseline, bool enabled);
    void setAllEnabled(bool enabled, bool regionsToo);
    bool setBaselineAdditionalStations(uint32_t baseline, const std::vector<AddedStation>& stations);
    /// By level the baselines that follow a feature line of this corridor. Those of a higher level come later.
    std::map<int, std::vector<uint32_t>> getBaselineDependencyLevels() const;
    /// 0: it does not follow one.
    int baselineDependencyLevel(uint32_t baseline) const;
    void transformBaselines(const CxGeMatrix3d& transform);

    // ---- Regions
    ASSEMBLY_INFO* regionAt(uint32_t baseline, uint32_t region);
    const ASSEMBLY_INFO* regionAt(uint32_t baseline, uint32_t region) const;
    /// See BASELINE::regionIndexAt.
    std::optional<uint32_t> regionIndexAtStation(uint32_t baseline, double station) const;
    bool deleteRegion(uint32_t baseline, uint32_t region);
    bool setRegionVisible(uint32_t baseline, uint32_t region, bool visible);
    /// An end that follows the alignment stands where that ends, whatever station is given.
    bool setRegionStartStation(uint32_t baseline, uint32_t region, double station, bool follow);
    bool setRegionEndStation(uint32_t baseline, uint32_t region, double station, bool follow);
    /// Any distance of ASSEMBLY_STATIONS.
    bool setRegionFrequency(uint32_t baseline, uint32_t region, double ASSEMBLY_STATIONS::*distance, double value);
    bool setRegionFrequencyOptionA(uint32_t baseline, uint32_t region, uint32_t options);
    bool setRegionFrequencyOptionB(uint32_t baseline, uint32_t region, uint32_t options);
    /// Of the baseline, as far as they lie in the region.
    std::optional<std::vector<AddedStation>> regionAddedStations(uint32_t baseline, uint32_t region) const;
    bool setRegionAddedStations(uint32_t baseline, uint32_t region, const std::vector<AddedStation>& stations);
    bool isSingleBaselineCorridor(bool withoutOffsets) const;

    // ---- Offset baselines
    bool addOffsetBaselineInfo(uint32_t baseline, uint32_t region, const Guid& assemblyOffset, CxDbObjectId alignment,
                               CxDbObjectId profile);
    /// By the name of the assembly offset.
    OFFSET_BASELINE_INFO* findOffsetBaselineInfo(uint32_t baseline, uint32_t region, std::string_view name);
    const OFFSET_BASELINE_INFO* findOffsetBaselineInfo(uint32_t baseline, uint32_t region, std::string_view name) const;
    std::optional<std::vector<std::string>> getRegionOffsetBaselineNames(uint32_t baseline, uint32_t region) const;

    // ---- Stations on alignments
    /// Places that the corridor gives up: the alignment need not keep them any more.
    static Crvx::ErrorStatus releaseGeometryLocations(CxDbObjectId alignment, const std::vector<Guid>& keys);
    /// Converts every station; all stay where they are.
    void setStationReferenceKind(StationReferenceKind kind);
    /// After the baseline's alignment was edited or replaced.
    Crvx::ErrorStatus relocateBaselineStationReferences(uint32_t baseline, const RvcDbAlignment& alignment);

    // ---- Fingerprints: whether what a region or a baseline was built from has changed
    bool hasAlignmentChangedInRegion(const ASSEMBLY_INFO& region, const BASELINE& baseline) const;
    bool hasProfileChangedInRegion(const ASSEMBLY_INFO& region, const BASELINE& baseline) const;
    bool setRegionFingerprints(uint32_t baseline, uint32_t region, uint64_t alignment, uint64_t profile);

    // ---- Framework
    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;
    void setDatabaseDefaults() override;
    Crvx::ErrorStatus erased(bool erasing) override;
};
