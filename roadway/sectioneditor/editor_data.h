// What the editor of a corridor's cross-sections keeps in a drawing.
#pragma once

#include "platform/base/viewport_editor.h"
#include "roadway/assembly/parameter_tables.h"
#include "roadway/common/station_range.h"

#include <optional>
#include <set>
#include <string>
#include <vector>

/// What the windows of the editor do not show.
struct RvcCSVVisibilityFilter {
    std::set<std::string> classNames;
    std::set<int32_t> keys; // kept for others
    std::set<CxDbObjectId> objectIds;

    bool operator==(const RvcCSVVisibilityFilter&) const = default;
    void fields(FieldList& file);
};

/// The alignments and the names of a baseline, and after it of the offset baselines beside it.
struct RvcCSVBaselineChoice {
    CxDbObjectIdArray ids;
    std::vector<std::string> names;

    bool operator==(const RvcCSVBaselineChoice&) const = default;
    void fields(FieldList& file);
};

/// Where the editor stands in its corridor, and through what its user steps. Stations ascend.
struct RvcCSVEditorState {
    double currentStation = 0;
    uint32_t baselineIndex = 0;
    std::string offsetBaselineName; // empty: the baseline itself
    CxDbObjectId baselineAlignmentId, offsetAlignmentId;
    CxDbObjectId watchedObjectId; // an assembly that is shown in place of those of the regions, or null
    CxDbObjectId styleId;         // a code set style
    CxDbObjectId linkedObjectId;  // kept for others

    std::vector<double> sectionStations;
    std::vector<double> flaggedStations; // changed by hand, or with parameters that are overruled
    std::vector<double> visitedStations; // by the user, apart from the sections
    bool useFlaggedStations = false;     // to step through, in place of the other two
    std::vector<StationSpan> regionRanges;
    std::vector<RvcCSVBaselineChoice> baselineChoices;

    bool operator==(const RvcCSVEditorState&) const = default;
    void fields(FieldList& file);
};

/// A drawing has one at most; the windows of the editor make it. Files keep only what is hidden, undo brings back all.
class RvcCSVEditorData : public RvcViewportEditorData {
public:
    using RvcViewportEditorData::RvcViewportEditorData;

    /// In the drawing of the corridor. Null: that has one.
    static CxDbObjectId create(CxDbObjectId corridor);
    /// Null: there is none. Without a drawing: that of the working one.
    static CxDbObjectId find(CxDbDatabase* database);

    const RvcCSVEditorState& state() const;
    void setState(RvcCSVEditorState state);
    /// Of the watched assembly: where its subassemblies aim.
    const RvcParameterTable& parameters() const;
    void setParameters(RvcParameterTable parameters);
    /// What is hidden and the parameters stay.
    void reset() override;

    // ---- Moving on
    /// An offset baseline that does not reach there gives way to the baseline itself.
    void moveToStation(double station);
    /// Where the offset baseline has no section it goes to its first one.
    void setBaseline(uint32_t index, std::string offsetName);
    /// Goes to the first station of the list when the current one is not in it. False and unchanged: none is flagged.
    bool setUseFlaggedStations(bool use);

    /// The sections, or those that are flagged.
    const std::vector<double>& getActiveStations() const;

    // ---- Where the user can go. None: there is no such station, or it is the current one
    std::optional<double> getFirstStation() const;
    std::optional<double> getLastStation() const;
    std::optional<double> getNextStation() const;
    std::optional<double> getPreviousStation() const;
    /// To the given one. Of two the lower one; without stations the given one.
    double getNearestStation(double station) const;
    /// Where the next region starts. None also when its end is no station to step to.
    std::optional<double> getNextRegionStart() const;
    std::optional<double> getPreviousRegionStart() const;

    // ---- What can be seen
    const RvcCSVVisibilityFilter& hidden() const;
    void setHidden(RvcCSVVisibilityFilter hidden);
    /// Surfaces are hidden one by one, all others with their class.
    bool isObjectVisible(CxDbObjectId object) const;

    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    /// Takes what the user can choose, and nothing else.
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;

    void fields(FieldList& file) override;

private:
    std::optional<double> unlessCurrent(std::optional<double> station) const;
    std::vector<double> stops() const;

    RvcCSVEditorState state_;
    RvcParameterTable parameters_;
    RvcCSVVisibilityFilter hidden_;
};
