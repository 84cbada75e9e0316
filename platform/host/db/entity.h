// What can be seen in a drawing.
#pragma once

#include "platform/geometry/extents.h"
#include "platform/geometry/matrix.h"
#include "platform/geometry/plane.h"
#include "platform/host/db/object.h"

#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

/// A colour by number or by its parts; by layer at first.
class CxCmColor {
public:
    /// A colour by number, 1 to 255; 0 by block, 256 by layer.
    static CxCmColor index(int index);
    /// A colour by its parts, 0xRRGGBB.
    static CxCmColor rgb(uint32_t rgb);

    /// The number of the colour; for one by its parts that of the nearest.
    int colorIndex() const;
    bool isByLayer() const { return !isRgb_ && value_ == byLayer; }
    /// The parts of the colour; by number they come from the table of colours, white for the two that stand for others.
    uint32_t rgb() const;

    bool operator==(const CxCmColor&) const = default;
    void fields(FieldList& file);

private:
    static constexpr uint32_t byLayer = 256;
    bool isRgb_ = false;
    uint32_t value_ = byLayer;
};

/// Which open ends `intersectWith` prolongs along their tangents.
enum class Extend { none = 0, self = 1, argument = 2, both = 3 };

/// The piece of an entity that was picked.
struct CxDbFullSubentPath {
    CxDbObjectIdArray objects;
    int64_t marker = 0;
};

struct SnapRequest {
    /// How points are chosen; other modes give nothing.
    enum Mode { end = 1, middle = 2, centre = 3, node = 4, perpendicular = 8, nearest = 10 };
    int mode = end;
    int64_t marker = 0;
    CxGePoint3d pick, last;
    CxGeMatrix3d view;
};

struct GripRequest {
    double viewUnitSize = 1;
    int gripSize = 5;
    CxGeVector3d viewDirection{0, 0, 1};
    int flags = 0;
};

struct Grip {
    CxGePoint3d point;
    std::shared_ptr<CxRxObject> data;
};

/// An object that can be seen. Lineweights are hundredths of a millimetre; -1 by layer, -2 by block, -3 the default.
class CxDbEntity : public CxDbObject {
public:
    CxDbObjectId layerId() const { return layer_; }
    CxCmColor color() const { return color_; }
    CxDbObjectId linetypeId() const { return linetype_; }
    double linetypeScale() const { return linetypeScale_; }
    int32_t lineweight() const { return lineweight_; }
    bool isVisible() const { return visible_; }

    /// Fills in what is still null from the drawing: the current layer, linetype by layer. Derived classes add styles.
    /// Without a drawing: from its own, else the working one.
    virtual void setDatabaseDefaults(CxDbDatabase* drawing = nullptr);
    /// Puts the entity on a layer. Empty or unknown: eNotFound, and the layer stays.
    Crvx::ErrorStatus setLayer(std::string_view name);
    Crvx::ErrorStatus setLayer(CxDbObjectId layer);
    void setColor(const CxCmColor& color);
    void setLinetype(CxDbObjectId linetype);
    void setLinetypeScale(double scale);
    void setLineweight(int32_t lineweight);
    void setVisible(bool visible);

    /// Marks the entity to be drawn again; that stays until then and is no change of data.
    virtual void recordGraphicsModified(bool modified = true) { graphicsModified_ = modified; }
    bool isGraphicsModified() const { return graphicsModified_; }

    /// The extents of the entity; none: nothing in it has a size.
    std::optional<CxDbExtents> getGeomExtents() const;

    struct Crossings {
        Crvx::ErrorStatus status = Crvx::eOk;
        CxGePoint3dArray points;
    };
    /// Where this entity meets the argument. Touching counts; an empty list is no failure. The points lie on this
    /// entity and come in order along the argument, from its start: make the line or ray the argument where the first
    /// or the outermost hits count. With a projection both are seen along its normal, and the points have this entity's
    /// elevations; without, they must meet in space.
    Crossings intersectWith(const CxDbEntity& other, Extend extend = Extend::none,
                            const std::optional<Plane>& projection = {}, int64_t thisMarker = 0,
                            int64_t otherMarker = 0) const {
        return subIntersectWith(other, extend, projection, thisMarker, otherMarker);
    }

    // What entities answer themselves, base first where they add to it. By default nothing is supported.
    virtual Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const;
    /// Answers `intersectWith`; an entity without curves answers eInvalidInput.
    virtual Crossings subIntersectWith(const CxDbEntity& other, Extend extend, const std::optional<Plane>& projection,
                                       int64_t thisMarker, int64_t otherMarker) const;
    /// Transforms the entity. May succeed without moving anything.
    virtual Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform);
    virtual Crvx::ErrorStatus subExplode(std::vector<std::unique_ptr<CxDbEntity>>& pieces) const;
    virtual Crvx::ErrorStatus subGetOsnapPoints(const SnapRequest& request, CxGePoint3dArray& points) const;
    /// Appends the entity's grips; eInvalidInput: gives none.
    virtual Crvx::ErrorStatus subGetGripPoints(const GripRequest& request, std::vector<Grip>& grips) const;
    virtual Crvx::ErrorStatus subGetGripPointsAtSubentPath(const CxDbFullSubentPath& path, const GripRequest& request,
                                                           std::vector<Grip>& grips) const;
    /// Moves the grips; a zero offset changes nothing.
    virtual Crvx::ErrorStatus subMoveGripPointsAt(std::span<const Grip> grips, const CxGeVector3d& offset);
    /// Hears what becomes of the grips; 1: they are done with.
    virtual void subGripStatus(int /*status*/) {}
    // For the host program, when it shows what the user is about to pick
    virtual Crvx::ErrorStatus subHighlight(const CxDbFullSubentPath& path, bool all) const;
    virtual Crvx::ErrorStatus subUnhighlight(const CxDbFullSubentPath& path, bool all) const;

    void fields(FieldList& file) override;
    /// Takes over the content of another entity; the layer stays.
    Crvx::ErrorStatus copyFrom(const CxDbObject& other) override;

private:
    CxDbObjectId layer_, linetype_;
    CxCmColor color_;
    double linetypeScale_ = 1;
    int32_t lineweight_ = -1;
    bool visible_ = true, graphicsModified_ = false;
};
