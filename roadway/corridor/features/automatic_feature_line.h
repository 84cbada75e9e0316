// Feature lines of the drawing that follow one of a corridor.
//
// As long as such a line is linked it takes over the points of the corridor's feature line whenever the corridor
// changes; where that line is gone it keeps its last shape. Without the link it is an ordinary feature line, which
// remembers where it came from and can be linked again. Baselines of the same corridor may run along it.
#pragma once

#include "platform/alignments/alignment_path.h"
#include "platform/featurelines/feature_line.h"
#include "platform/framework/derived.h"
#include "roadway/common/piece_reach.h"
#include "roadway/corridor/model/corridor_follower.h"
#include "roadway/corridor/model/feature_line_address.h"

class RvcDbAlignment;
class RvcDbCorridor;

/// A stretch of a corridor's feature line.
struct FollowedStretch {
    enum Pick : int32_t { directly, byRegion, withinPolygon, all };

    FeatureLineAddress line;
    Pick pick = directly;
    uint32_t piece = 0;              // of the line; with a region of what lies in there, with a polygon of both
    std::optional<PieceReach> reach; // where that lies, by which it is found again. None: its number counts
    std::optional<uint32_t> region;  // none: all. Its place when the line was made; now it is known by its GUID
    Guid regionGuid;
    double station = 0, offset = 0; // picked directly: where, from the alignment of the baseline
    CountedLine along;              // of the station and the reach

    /// Notes which region, line and piece are meant, as far as that is not known, and the number that the line has now.
    void note(const RvcDbCorridor& corridor);
    /// The piece as it is now; empty: it is away.
    CxGePoint3dArray pointsOfPiece(const RvcDbCorridor& corridor) const;
    /// The place that the region has now. None: it is gone, or no single one is meant.
    std::optional<uint32_t> regionIn(const RvcDbCorridor& corridor) const;
    /// Files all but the code.
    void fields(FieldList& file);
};

/// How the line goes on between the points of the corridor.
struct LineSmoothing {
    bool isOn = false;
    RvcFeatureLineOptionRecord options = {};
    double arcInclusionDistance = 0;
};

/// An elevation point that a user has put on a line that follows a corridor. It keeps its place beside the road, and
/// waits while the line has no room for it: where that ends before, or has a vertex. Its elevation holds as long as the
/// line runs there as it did when the point was entered; elsewhere the point lies on the line.
struct EnteredElevationPoint {
    double station = 0, offset = 0; // beside the baseline
    double elevation = 0;           // as it was entered
    double elevationOfLine = 0;     // at that place and time, without the point
    ElevationPoint shown;           // as the line has it now; at parameter 0 while it waits
    void fields(FieldList& file);
};

class RvcImpAutoCorridorFeatureLine : public RvcImpFeatureLine {
public:
    CxDbObjectId corridorId;
    bool isLinked = false;
    LineSmoothing smoothing;
    AlignmentPath road; // of the baseline, as it ran when the line took over its vertices
    /// The elevation points that the line had when it took over its vertices. Users may have changed them since.
    std::vector<EnteredElevationPoint> enteredPoints;
    CountedLine alongPoints; // of their stations

    /// What the line follows, without what the attributes keep: piece and region.
    FollowedStretch source;
    FollowedStretch wholeSource() const;
    void setSource(const FollowedStretch& stretch);
    CxDbObjectId polygonId() const;
    /// The object with the stretches that the line is joined from, or null.
    CxDbObjectId joinedLineId() const;

    int featureLineKind() const override;
    bool landXmlOut(XmlNode& element) const override;
    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;

private:
    void fileSource(FieldList& file);
    void fileFlags(FieldList& file);
};

class RvcDbAutoCorridorFeatureLine : public RvcDbBridgeImpl<RvcDbFeatureLine, RvcImpAutoCorridorFeatureLine>,
                                     public CorridorFollower,
                                     public CorridorPlaceKeeper,
                                     public DerivedObject {
public:
    RvcDbAutoCorridorFeatureLine() = default;
    /// Makes a linked line with the points that the stretch has at this moment.
    RvcDbAutoCorridorFeatureLine(const std::vector<CxGePoint3d>& points, CxDbObjectId corridor,
                                 const FollowedStretch& source, const LineSmoothing& smoothing = {},
                                 CxDbObjectId site = {});

    std::string getCorridorName() const;
    CxDbObjectId getCorridorId() const override;
    uint32_t getBaselineIndex() const override;
    CxDbObjectId getBaselineAlignmentId() const;
    bool isLinked() const override;
    /// The corridor, as long as the line is linked to it.
    CxDbObjectIdArray placedBy() const override;
    /// Moves also what goes along with a corridor that does not have the line now.
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform) override;
    /// Links the line to its corridor, or takes the link away. It gets none while the corridor is built from it.
    void setLinked(bool linked);

    /// Notes what the line follows, and how the road runs, as far as that is not known: a new line and old drawings
    /// name regions, lines and pieces by their numbers.
    void noteSource();
    void followBaselines(const RvcDbCorridor& corridor) override;
    void renamePlace(CxDbObjectId corridor, const Guid& old, const Guid& now) override;

    /// Takes over the points of the corridor. Open for write, linked. Elevation points stay where they are beside the
    /// road. What cannot be found is reported on the command line.
    void updateFromCorridor();
    /// The points that the line takes from the corridor; empty: the corridor has no such line now.
    CxGePoint3dArray followedPoints(const RvcDbCorridor& corridor) const;
    /// Edits the addresses of all lines that this one follows, as baselines of the corridor go and come.
    void editAddresses(const EditAddress& edit);

    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    int counterGroup() const override;
    /// Loses its link with the corridor, and has it again when that comes back.
    void onRelated(const RelatedChange& change) override;
    void followSources() override;
    uint64_t contentSignature() const override;

    // ---- What only other modules call
    /// Lets the line follow these stretches from now on, joined end to end; their codes are that of the line. Open for
    /// write, in a drawing.
    void join(const std::vector<FollowedStretch>& members);
    /// Sets the area in which the line was picked: a closed curve.
    void setPolygon(CxDbObjectId curve);
    void setCorridorId(CxDbObjectId corridor);
    void link() { setLinked(true); }
    void unlink() { setLinked(false); }
    const LineSmoothing& getSmoothing() const;
    void setSmoothing(const LineSmoothing& smoothing);

private:
    /// Edits all stretches that the line follows.
    void editStretches(const std::function<void(FollowedStretch&)>& edit);
    void replaceVertices(std::vector<FeatureVertex> vertices);
    /// Lets the line go along with its road, course by course, as if it kept its offset there. Who has places along it
    /// then finds them on what the road builds next.
    void goAlongWith(const RvcDbAlignment& road);
    /// Notes which elevation points users have added and removed since the line took over its vertices. `shown` are
    /// those that it had until now; it must be without any, so that it tells its own elevations.
    void noteElevationPoints(const std::vector<ElevationPoint>& shown, const RvcDbAlignment& road);
    /// Finds where an elevation point stands on the line, which must be without any. At parameter 0: nowhere.
    ElevationPoint placeOnLine(const EnteredElevationPoint& point, const RvcDbAlignment& road) const;
    void reportMissing() const;
};

/// The stretches that an automatic feature line is joined from; the line owns it.
class RvcDbJoinedFeatureLine : public CxDbObject {
public:
    std::vector<FollowedStretch> members;
    void fields(FieldList& file) override;
};
