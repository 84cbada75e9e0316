// The grid behind the cross-section in a window of the section editor.
//
// It follows the window: each draw lays it out anew and adapts the distances of its lines to the zoom. What it answers
// between draws is what the user sees. Nothing of it is stored, and a grid that a file still has is erased after
// loading.
#pragma once

#include "platform/geometry/matrix.h"
#include "platform/host/db/text.h"
#include "platform/services/protocols.h"
#include "roadway/sectioneditor/grid/frame.h"

#include <memory>

class RvcCSVGridSetting;

class RvcDbCSVGrid : public CxDbEntity {
public:
    RvcDbCSVGrid();

    /// Finds the grid in model space; null when there is none and `create` is false.
    static CxDbObjectId find(CxDbDatabase* drawing, bool create);

    /// Shows the grid in the window with this number, with these settings of the section editor.
    void showIn(int32_t window, CxDbObjectId settings);
    void setVisible(bool visible);
    /// Lets the grid be erased, which users cannot do otherwise.
    void allowErase() { isErasable_ = true; }

    // ---- As it was drawn last; empty before the first draw
    struct Window {
        RvcCSVRectangle rectangle; // in the eye frame
        CxGeMatrix3d eyeToWorld;
        CxGePoint3d origin;
    };
    /// Gives the grid another window until the next draw.
    void setWindow(const Window& window);
    /// The part of the window that the labels leave free.
    RvcCSVRectangle getGridArea() const { return getGridAreaOf(window_.rectangle); }
    RvcCSVRectangle getGridAreaOf(const RvcCSVRectangle& view) const;
    double getCenterAxisX() const;
    double getTextHeight() const;
    /// The offsets and elevations that the grid covers; empty when it was never drawn.
    struct Ranges {
        double left, right, bottom, top;
    };
    std::optional<Ranges> getVisibleRanges() const;
    /// The lower left and the upper right corner in the drawing.
    std::optional<std::pair<CxGePoint3d, CxGePoint3d>> getGridCorners() const;

    /// The labels. Each draw makes new ones; whoever copies the list keeps those that it holds.
    using Labels = std::vector<std::shared_ptr<CxDbMText>>;

    // Texts in the formats of the drawing; "" without settings
    std::string getOffsetText(double x) const;
    std::string getElevationText(const CxGePoint3d& point) const;

    bool subWorldDraw(CxGiWorldDraw&) override { return false; }
    void subViewportDraw(CxGiViewportDraw& out) override;
    Crvx::ErrorStatus subErase(bool erasing) override;
    /// Copies nothing: a copied drawing is not being edited.
    Opened<CxDbObject> subDeepClone(CxDbObjectId, IdMap&, bool) override { return Crvx::eOk; }
    /// Moves nothing: the grid stays where the window is.
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d&) override { return Crvx::eOk; }
    /// Offers ends, middles and nearest points of the lines, and their crossings as nodes.
    Crvx::ErrorStatus subGetOsnapPoints(const SnapRequest& request, CxGePoint3dArray& points) const override;
    /// Crosses another entity with the piece of the grid that was drawn under the marker.
    Crossings subIntersectWith(const CxDbEntity& other, Extend extend, const std::optional<Plane>& projection,
                               int64_t thisMarker, int64_t otherMarker) const override;

    // ---- What only other modules call
    /// The window around a grid area.
    RvcCSVRectangle getViewRectOf(const RvcCSVRectangle& area, double textHeight) const;
    const Labels& getLeftLabels() const { return left_; }
    const Labels& getRightLabels() const { return right_; }

private:
    struct LabelSize {
        double width = 0, height = 0;
    };
    std::shared_ptr<CxDbMText> makeLabel(std::string words, const CxGePoint3d& place, int attachment,
                                         double height) const;
    LabelSize offsetLabelSize(const RvcCSVRectangle& around, double textHeight) const;
    LabelSize elevationLabelSize(const RvcCSVRectangle& around, double textHeight) const;

    void layOut(const RvcCSVGridSetting& settings, const CxGePoint2d& pixelsPerUnit);
    void labelLines();
    std::vector<CxGePoint3d> pieceAt(int64_t marker) const;

    bool isErasable_ = false, isShown_ = false;
    int32_t windowNumber_ = 0;
    CxDbObjectId settings_;
    const int leastPixels_; // between lines

    Window window_;
    RvcCSVGridFrame frame_;
    int majorEvery_ = 1; // as the grid was adapted last
    Labels left_, right_, axis_, top_, bottom_;
};

class RvcBaseProtocolsRvcDbCSVGrid : public RvcBaseProtocolsCxRxObject {};
