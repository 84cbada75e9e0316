// Lines of the terrain and of roads: vertices in space, joined by lines and arcs.
//
// A place on a feature line is a parameter: the number of the vertex before it plus the share of the way to the next.
// Between vertices and elevation points the elevation runs straight.
#pragma once

#include "platform/entities/elevation_source.h"
#include "platform/entities/land_entity.h"
#include "platform/entities/scalable.h"
#include "platform/geometry/plan_box.h"

#include <span>

enum class ViewKind;
class TesStreamCxGi;
class XmlNode;

struct FeatureVertex {
    CxGePoint3d point;
    /// The tangent of a quarter of the angle of the segment that begins here, positive counter-clockwise.
    double bulge = 0;
    void fields(FieldList& file);
    bool operator==(const FeatureVertex&) const = default;
};

/// Gives a place between two vertices an elevation of its own.
struct ElevationPoint {
    double parameter = 0, elevation = 0;
    void fields(FieldList& file);
    bool operator==(const ElevationPoint&) const = default;
};

class RvcImpFeatureLine : public RvcImpLandEntity {
public:
    const std::vector<FeatureVertex>& vertices() const { return vertices_; }
    /// The elevation points in the order of their parameters.
    const std::vector<ElevationPoint>& elevationPoints() const { return elevationPoints_; }
    CxDbObjectId styleId() const { return style; }

    /// The parameter nearest to a place in plan, however far away; the lowest of equals. None below two vertices.
    std::optional<double> parameterOf(const CxGePoint3d& place) const;

    /// The kind that was registered with `registerFeatureLineKind`; 0: an ordinary line.
    virtual int featureLineKind() const { return 0; }
    /// Whether the line may be updated: false stops every update.
    virtual bool isEditable() const { return true; }

    /// Prepares the line for drawing; below 2 there is nothing to draw.
    virtual int prepareDraw(TesStreamCxGi& stream);
    /// Draws the line with component 1 of its style for this kind of view. In plan one without it is drawn all the
    /// same. Into the section view that the stream fills: a marker where the line crosses that of the view; into a
    /// profile view: the elevations of the line along the alignment.
    void draw(TesStreamCxGi& stream, ViewKind kind) const;

    /// Fills the element of the feature line: its name and, as "CoordGeom", its lines and curves. False: it has none.
    virtual bool landXmlOut(XmlNode& element) const;

    void fields(FieldList& file) override;

private:
    friend class FeatureLineEdit;
    const PlanBoxTree& boxes() const;

    std::vector<FeatureVertex> vertices_;
    std::vector<ElevationPoint> elevationPoints_;
    mutable std::optional<PlanBoxTree> boxes_; // of the segments; none until asked for
};

class RvcDbFeatureLine : public RvcDbBridgeImpl<LandEntity, RvcImpFeatureLine>,
                         public ElevationSource,
                         public Scalable {
public:
    explicit RvcDbFeatureLine(const std::vector<CxGePoint3d>& points = {}, CxDbObjectId site = {});

    /// The parameter nearest to a place in plan, see RvcImpFeatureLine::parameterOf.
    std::optional<double> parameterOf(const CxGePoint3d& place) const;
    /// The point at a parameter; none beyond the ends.
    std::optional<CxGePoint3d> pointAt(double parameter) const;
    /// The place of the line that is nearest in plan, with its elevation.
    std::optional<CxGePoint3d> closestInPlan(const CxGePoint3d& place) const;
    /// The elevation of the line at the place that is nearest in plan.
    std::optional<double> elevationAt(const CxGePoint3d& place) const override;

    /// The line in plan: a piece for each segment, at elevation 0.
    CurvePath planPath() const;
    /// The line in space. Sloping arcs come as short tilted ones: exact in plan, and off by under 1/1000 of their rise.
    CurvePath geometry() const override;
    double endParameter() const override;
    std::optional<CxGePoint3d> pointAtParameter(double parameter) const override { return pointAt(parameter); }
    void scaleBy(double factor) override;

protected:
    const StyleClass* styleClass() const override;
    Crvx::ErrorStatus transformGeometry(const CxGeMatrix3d& transform) override;
};

/// Draws into a section or profile view the feature lines of its drawing whose styles have a look for such views.
void drawFeatureLinesInView(TesStreamCxGi& out, const CxDbEntity& view, ViewKind kind);

/// The way to change a feature line that is open for write. Finishes the edit when it goes: elevation points beyond the
/// ends, on a vertex or on each other are dropped then.
class FeatureLineEdit {
public:
    explicit FeatureLineEdit(RvcDbFeatureLine& line);
    ~FeatureLineEdit();
    FeatureLineEdit(const FeatureLineEdit&) = delete;
    FeatureLineEdit& operator=(const FeatureLineEdit&) = delete;

    void setVertices(std::vector<FeatureVertex> vertices);
    void addElevationPoint(const ElevationPoint& point);
    void removeElevationPoint(size_t index);
    /// Moves, turns, mirrors and scales the line; upright things stay upright.
    void transformBy(const CxGeMatrix3d& transform);

private:
    RvcImpFeatureLine& line_;
};

/// A feature line that serves as a target for elevations only.
class RvcDbElevationLine : public RvcDbFeatureLine {};
class RvcDbBoundaryLine : public RvcDbFeatureLine {};
/// A feature line that was made from surveyed points.
class RvcDbSvFigure : public RvcDbFeatureLine {};

/// How the lines of a road were cut out of it; written to LandXML, otherwise only carried.
struct RvcFeatureLineOptionRecord {
    bool a = true, b = true, c = true;
    double d0 = 1, d1 = 0, d2 = 0, d3 = 0, d4 = 0;

    void landXmlOut(XmlNode& element) const;
};

/// Says of which kind the feature lines of a class are.
void registerFeatureLineKind(CxRxClass* lines, int kind);
int featureLineKindOf(const CxRxClass* lines);
