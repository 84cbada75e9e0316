// Labels of a corridor's own cross-section, when that is looked at along the road.
#pragma once

#include "platform/alignments/alignment_path.h"
#include "roadway/corridor/model/markers.h"
#include "roadway/styles/element_label.h"

struct RvcDispRepTDataCorridor;

/// Collects labels and draws them upright, as they are seen in the plane: those of shapes, then of points, then of
/// links. They keep clear of each other and of the cross-section.
class StandingLabels {
public:
    /// The cross-section stands upright across the road at this place.
    StandingLabels(const RvcDispRepTDataCorridor& data, const AlignmentFrame& place);
    ~StandingLabels();
    StandingLabels(const StandingLabels&) = delete;
    StandingLabels& operator=(const StandingLabels&) = delete;

    /// Notes a line of the cross-section.
    void keepClearOf(CxGePoint3dArray line);
    /// Takes a label, under a marker of its own. The element says where in the corridor it lies, `onBaseline` from
    /// where its baseline counts offsets.
    void add(const CorridorMarker::Element& element, const ElementLabel& label, CxDbObjectId style,
             const AlignmentFrame& onBaseline);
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
    ElementLabels<WaitingLabel> labels_;
    LabelRoom room_;
};
