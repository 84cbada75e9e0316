// Labels of a corridor's own cross-section, when that is looked at along the road.
#pragma once

#include "platform/labels/label_layout.h"
#include "roadway/corridor/model/markers.h"
#include "roadway/styles/element_label.h"

struct RvcDispRepTDataCorridor;

/// The upright plane of a cross-section: offsets run to the right of the road, elevations up.
struct SectionPlane {
    CxGePoint3d origin; // at offset 0
    CxGeVector3d alongRoad;

    CxGeVector3d right() const { return alongRoad.perpVector() * -1.0; }
    double offsetOf(const CxGePoint3d& point) const { return (point - origin).dot(right()); }
};

/// Collects labels and draws them upright, as they are seen in the plane: those of shapes, then of points, then of
/// links. They keep clear of each other and of the cross-section.
class StandingLabels {
public:
    StandingLabels(const RvcDispRepTDataCorridor& data, const SectionPlane& plane);
    ~StandingLabels();
    StandingLabels(const StandingLabels&) = delete;
    StandingLabels& operator=(const StandingLabels&) = delete;

    /// Notes a line of the cross-section.
    void keepClearOf(CxGePoint3dArray line);
    /// Takes a label, under a marker of its own. The element says where in the corridor it lies, `onBaseline` from
    /// where its baseline counts offsets.
    void add(const CorridorMarker::Element& element, const ElementLabel& label, CxDbObjectId style,
             const SectionPlane& onBaseline);
    void draw();

private:
    /// Answers what the corridor does about a label, with all places and directions as they are seen in the plane.
    class Answers : public IRvcAttributeBin {
    public:
        Answers(const StandingLabels& labels, bool isOfLink) : labels_(labels), isOfLink_(isOfLink) {}
        bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const override;
        CxDbDatabase* attributeDatabase() const override;

    private:
        const StandingLabels& labels_;
        const bool isOfLink_;
    };

    const RvcDispRepTDataCorridor& data_;
    const CxGeMatrix3d toDrawing_, toPlane_;
    const Answers ofLinks_{*this, true}, ofOthers_{*this, false};
    std::vector<WaitingLabel> shapes_, points_, links_;
    LabelRoom room_;
};
