// What the editor of a corridor's cross-sections keeps in a drawing.
#pragma once

#include "platform/framework/derived.h"
#include "platform/framework/relations.h"
#include "platform/styles/viewport_editor.h"
#include "roadway/assembly/parameter_tables.h"
#include "roadway/common/station_range.h"

#include <optional>
#include <set>
#include <string>
#include <vector>

class RvcDbCorridor;

/// The objects that the windows of the editor do not show.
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
    CxDbObjectId baselineAlignmentId, baselineProfileId, offsetAlignmentId;
    CxDbObjectId watchedObjectId; // an assembly that is shown in place of those of the regions, or null
    CxDbObjectId styleId;         // a code set style
    CxDbObjectId linkedObjectId;  // kept for others

    std::vector<double> sectionStations;
    std::vector<double> flaggedStations; // changed by hand, or with parameters that are overruled
    std::vector<double> rehabStations;   // sections in regions that renew a pavement
    std::vector<double> visitedStations; // by the user, apart from the sections
    bool useFlaggedStations = false;     // to step through, in place of the other two
    std::vector<StationSpan> regionRanges;
    std::vector<RvcCSVBaselineChoice> baselineChoices;
    std::string corridorName;

    bool operator==(const RvcCSVEditorState&) const = default;
    void fields(FieldList& file);
};

/// Whether one of these ascending stations is the given one, within the point tolerance.
bool holdsStation(const std::vector<double>& stations, double station);

/// Kinds of the changes that those who depend on the data hear of.
namespace EditorChange {
constexpr uint32_t stationInRegion = 1, baseline = 2, stations = 4, choices = 8, style = 16, linkedObject = 32,
                   regions = 64, visibility = 128, watchedObject = 256, stationInOtherRegion = 512, parameters = 1024,
                   corridorName = 2048;
} // namespace EditorChange

/// Where the section editor stands. It follows its corridor. When that is erased the editor closes.
///
/// A drawing has one at most, see `session.h`. Files keep only what is hidden, undo brings back all.
class RvcCSVEditorData : public RvcViewportEditorData, public DerivedObject {
public:
    using RvcViewportEditorData::RvcViewportEditorData;

    /// Makes the data in the drawing of the corridor; null when that has one already.
    static CxDbObjectId create(CxDbObjectId corridor);
    /// Finds the data in a drawing, or without one in the working drawing; null when there is none.
    static CxDbObjectId find(CxDbDatabase* database);

    const RvcCSVEditorState& state() const;
    void setState(RvcCSVEditorState state);
    /// The parameters of the watched assembly, which say where its subassemblies aim.
    const RvcParameterTable& parameters() const;
    /// Takes the data back to its beginnings; what is hidden and the parameters stay.
    void reset() override;

    /// Takes over what has changed in the corridor. A station that is gone gives way to the first one; on another
    /// alignment nothing holds that was chosen along the old one. What the user has chosen comes back with them.
    void followSources() override;

    // ---- Moving on
    /// Goes to a station. An offset baseline that does not reach there gives way to the baseline itself.
    void moveToStation(double station);
    /// Chooses a line; where that has no section at the current station the editor goes to its first one.
    void setBaseline(uint32_t index, std::string offsetName);

    /// The stations to step through: those of the sections, or those that are flagged.
    const std::vector<double>& getActiveStations() const;

    const RvcCSVVisibilityFilter& hidden() const;

    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    /// Changes what the user can choose, and nothing else.
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;

    CxDbObjectIdArray companions() const override { return livingWith(objectId()); }
    void collectReferences(ReferenceCollector& references) const;
    ChangeList takeChanges() { return std::exchange(changes_, {}); }

    /// Copies nothing: a copied drawing is not being edited.
    Opened<CxDbObject> subDeepClone(CxDbObjectId, IdMap&, bool) override { return Crvx::eOk; }
    void fields(FieldList& file) override;

    // ---- What only other modules call
    void setParameters(RvcParameterTable parameters);
    /// Sets baseline and station at once. Gives the status of opening the corridor, without which nothing changes.
    Crvx::ErrorStatus setCurrentStation(uint32_t baseline, double station);
    /// Steps through the flagged stations or all, beginning at the first unless one is shown. False: none is flagged.
    bool setUseFlaggedStations(bool use);
    // Where the user can go. None: there is no such station, or it is the current one.
    std::optional<double> getFirstStation() const;
    std::optional<double> getLastStation() const;
    std::optional<double> getNextStation() const;
    std::optional<double> getPreviousStation() const;
    /// The station nearest to the given one: of two the lower one; without stations the given one.
    double getNearestStation(double station) const;
    /// The start of the next region; none also when the region's end is no station to step to.
    std::optional<double> getNextRegionStart() const;
    std::optional<double> getPreviousRegionStart() const;
    void setHidden(RvcCSVVisibilityFilter hidden);
    /// Whether an object is shown. Surfaces are hidden one by one, all others with their class.
    bool isObjectVisible(CxDbObjectId object) const;

private:
    void announce(uint32_t kinds);
    void show(RvcCSVEditorState state);
    /// Whether the results of the corridor are old, and new ones can come before the user looks at them. They have to
    /// be asked for: a corridor that is rebuilt automatically follows its inputs, but not changes of its own regions.
    bool waitsForResults(const RvcDbCorridor& corridor) const;
    std::optional<double> unlessCurrent(std::optional<double> station) const;
    std::vector<double> stops() const;

    RvcCSVEditorState chosen_, state_; // as the user has left it; as the corridor lets it be
    RvcParameterTable parameters_;
    RvcCSVVisibilityFilter hidden_;
    ChangeList changes_;
};

/// Lets the data of the editor hear of its corridor, and others of its changes.
class TesObjRelGraphNotificationProtocolRvcCSVEditorData : public TesObjRelGraphNotificationProtocol {
public:
    void notify(CxDbObject* target, const RelatedChange& change) override;
    void collectDependencies(const CxDbObject* target, ReferenceCollector& references) override;
    ChangeList takeChanges(CxDbObject* source) override;
};
