// Surfaces: points, breaklines and boundaries, and the triangles that follow from them, exactly and always the same.
#pragma once

#include "platform/common/copy_on_write.h"
#include "platform/common/guid.h"
#include "platform/common/shared_list.h"
#include "platform/surfaces/surface_mesh.h"

#include <memory>
#include <span>
#include <string>

class FieldList;
class TinBuilder;
class TinTriangles;

/// What every kind of surface takes: boundaries, a clip for its data, a test of elevations.
///
/// Data that change make the triangles anew at the next question.
class RvcSurface {
public:
    /// What a boundary does. Drawings store these numbers.
    enum RvcSurfaceBoundaryType : int32_t { show = 1, hide = 2, outer = 4 };

    /// Adds a boundary. They work in the order of adding: `outer` leaves only what lies inside, `hide` takes the inside
    /// away, `show` brings it back. Their edges cut the triangles; what is taken away stays as deleted triangles. The
    /// elevations of a boundary are not looked at.
    ///
    /// False, and nothing added: fewer than 3 points, or it crosses itself.
    bool addBoundary(std::vector<CxGePoint3d> polygon, RvcSurfaceBoundaryType type);
    /// The points of a polygon that can be a boundary, and that need not be checked again.
    using CheckedPolygon = std::shared_ptr<const std::vector<CxGePoint3d>>;
    /// Null: the polygon cannot be a boundary.
    static CheckedPolygon check(std::vector<CxGePoint3d> polygon);
    void addBoundary(CheckedPolygon polygon, RvcSurfaceBoundaryType type);
    struct Boundary {
        CheckedPolygon polygon;
        RvcSurfaceBoundaryType type = show;
        Guid key = {}; // null for most
        bool isRegion() const { return type == show && !key.isNull(); }
        void fields(FieldList& file);
    };
    using Boundaries = SharedList<Boundary>;
    /// Adds many boundaries. The surface shares them with the list.
    void addBoundaries(const Boundaries& boundaries);
    /// Sets the boundary that is known by the key, in place of the one that was there. Those that `show` are regions:
    /// of the surface only what lies in one of them is left. A polygon that cannot be a boundary takes it away.
    bool setBoundary(const Guid& key, std::vector<CxGePoint3d> polygon, RvcSurfaceBoundaryType type);
    void clearBoundaries();

    /// Clips the data from now on: points outside the polygon are dropped as they are added, and breaklines are cut at
    /// it. Empty: no clip.
    void setDataClip(std::vector<CxGePoint3d> polygon);
    const std::vector<CxGePoint3d>& dataClip() const { return clip_; }

    /// Switches the test of elevations: while on, points outside the exclusion limits are not taken.
    void setTestPointElevationInRange(bool on) { testsElevations_ = on; }

    std::optional<double> excludePointsWithElevationsLessThan, excludePointsWithElevationsGreaterThan;

protected:
    void transformBy(const CxGeMatrix3d& transform);
    bool isInRange(const CxGePoint3d& point) const;
    void fields(FieldList& file);
    /// Has the triangles made anew at the next question. Those before the cuts of boundaries stay.
    void forgetTriangles();

    Boundaries boundaries_;
    std::vector<CxGePoint3d> clip_;
    bool testsElevations_ = false;
    mutable std::shared_ptr<const TinTriangles> triangles_; // null: nobody has asked since the last change
    mutable std::shared_ptr<const TinBuilder> uncut_;       // null: not made yet, or `triangles_` has them
};

/// What triangles are made from.
struct TinData {
    /// Names the points of a breakline, which follow each other in the list.
    struct Breakline {
        uint32_t first = 0, count = 0;
        void fields(FieldList& file);
    };

    std::vector<CxGePoint3d> points; // of breaklines too: the first elevation of a place holds whoever brought it
    std::vector<Breakline> breaklines;
};

/// A triangulated surface. A value: a copy has everything, options, clip and triangles included, and costs next to
/// nothing until its data change.
///
/// Points less than 0.0001 apart in plan are one, with the first elevation. Where breaklines cross, both run through a
/// point that lies as near to them, or else get one with the elevation of the first. Points and triangles are numbered
/// from 0 in an order that depends on the data alone.
class RvcSurfaceTin : public RvcSurface {
public:
    explicit RvcSurfaceTin(std::string name = {}, std::string description = {});

    std::string name, description;

    void addPointArray(std::span<const CxGePoint3d> points);
    /// Adds a line that triangles have their edges along. Fewer than 2 points: nothing.
    void addBreakline(std::span<const CxGePoint3d> points);
    /// Adds the data of another surface behind the own ones, as they are. They are copied when somebody needs them:
    /// a long road has its surfaces put together after each rebuild, and nobody looks at most of them.
    void addData(const RvcSurfaceTin& other);
    void clearData() {
        forgetData();
        data_.reset();
        added_.clear();
    }
    /// Moves, turns, mirrors and scales the surface; upright things stay upright.
    void transformBy(const CxGeMatrix3d& transform);
    /// A number by which whoever makes the data knows again what they were made from. 0: nobody has said it since they
    /// changed.
    uint64_t dataSource() const { return dataSource_; }
    void setDataSource(uint64_t source) { dataSource_ = source; }

    /// The limits that can be switched on. Other bits than these are kept.
    enum RvcSurfaceTinGeneralOptions : uint32_t { limitSide = 0x1, limitAngle = 0x1000 };
    uint32_t getGeneralOptions() const { return options_; }
    /// Switches the limits on whose bit is set: they are applied whenever triangles are made, and then the boundaries.
    /// Triangles that are there stay as they are.
    void setGeneralOptions(uint32_t options) { options_ = options; }
    double maximumSideLength = 0, maximumAdjacentAngle = 0;

    /// Takes border triangles away, layer by layer: with a longer side, or with a wider angle opposite the border. This
    /// lasts until the triangles are made anew.
    void processTrianglesForMaximumSideLength(double longest);
    void processTrianglesForMaximumAngleFaceToBorder(double widest);

    /// Whether there is a triangle that is not deleted.
    bool isValid() const { return !built().isEmpty(); }
    std::optional<double> elevationAt(const CxGePoint3d& place) const { return built().elevationAt(place); }
    /// The elevation at one of many places that follow each other, see SurfaceMesh::elevationNear.
    std::optional<double> elevationNear(const CxGePoint3d& place, uint32_t& triangle) const {
        return built().elevationNear(place, triangle);
    }
    /// The first place where a ray of any length meets the surface; its start counts.
    std::optional<CxGePoint3d> firstHit(const CxGePoint3d& start, const CxGeVector3d& along) const {
        return built().firstHit(start, along);
    }
    /// What an upright plane between two places cuts out of the surface, see SurfaceMesh::cutAlong.
    std::vector<CxGePoint3dArray> cutAlong(const CxGePoint3d& from, const CxGePoint3d& to) const;
    /// The triangles, which may not be made yet. Copies of the surface that are made from now on share them, whoever
    /// asks first.
    const TinTriangles& triangles() const;

    uint32_t getNumberOfPoints() const { return static_cast<uint32_t>(built().mesh().points.size()); }
    CxGePoint3d getPoint3d(uint32_t point) const { return built().mesh().points[point]; }
    uint32_t triangleCount() const { return static_cast<uint32_t>(built().mesh().triangles.size()); }
    std::array<uint32_t, 3> getPoints(uint32_t triangle) const { return built().mesh().triangles[triangle].points; }
    bool getDeletedFlag(uint32_t triangle) const { return built().mesh().triangles[triangle].isDeleted; }
    /// Closed rings around what is there, the first point not repeated: outlines counter-clockwise, holes clockwise.
    std::vector<std::vector<CxGePoint3d>> borders() const { return built().mesh().borders(); }

    /// Files data and options; the triangles follow from them.
    void fields(FieldList& file);

private:
    /// The data, with all that was added.
    const CopyOnWrite<TinData>& data() const;
    /// The data to be changed.
    TinData& editData();
    void forgetData();
    const SurfaceMesh& built() const;

    mutable CopyOnWrite<TinData> data_;
    mutable std::vector<CopyOnWrite<TinData>> added_; // what comes behind the data, until somebody needs them
    uint64_t dataSource_ = 0;
    uint32_t options_ = 0;
};
