// Shows in plan and in profile views where the section editor stands.
//
// It stores only whose station it shows; everything else is looked up at each draw.
#pragma once

#include "platform/entities/entity.h"
#include "platform/styles/display.h"

#include <map>
#include <optional>
#include <utility>

class RvcImpCSVStationSlider : public RvcImpEnt {
public:
    CxDbObjectId editorDataId;

    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;
};

/// The line that shows the station. It goes with the editor data, and cannot be erased or moved while that is there.
class RvcDbCSVStationSlider : public RvcDbBridgeImpl<RvcDbEntity, RvcImpCSVStationSlider> {
public:
    explicit RvcDbCSVStationSlider(CxDbObjectId editorData = {}) { imp().editorDataId = editorData; }

    /// Gives the first slider of the drawing, or a new one; null without `editorData`, or when the drawing takes none.
    static CxDbObjectId findOrCreate(CxDbDatabase& drawing, CxDbObjectId editorData = {});

    CxDbObjectId editorDataId() const;
    /// The line in each profile view, its upper end first. Views that are hidden, or do not reach the station, have
    /// none.
    using Segment = std::pair<CxGePoint2d, CxGePoint2d>;
    std::map<CxDbObjectId, Segment> getProfileViewSegments() const;

    /// Copies nothing: a copied drawing is not being edited.
    Opened<CxDbObject> subDeepClone(CxDbObjectId, IdMap&, bool) override { return Crvx::eOk; }
    Crvx::ErrorStatus subErase(bool erasing) override;
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d&) override { return Crvx::eNotApplicable; }
    bool livesWith(CxDbObjectId id) const override { return id == editorDataId(); }
    void onRelated(const RelatedChange& change) override;
};

/// The data of one draw of the slider.
struct RvcDispRepTDataCSVStationSlider : TesDispRepTData {
    CxCmColor planColour = CxCmColor::index(7), profileColour = CxCmColor::index(7);
    double left = -200, right = 200; // ends of the line in plan, beside the alignment
};

class RvcDbDispRepCSVStationSlider : public RvcDbDispRepOf<RvcDbCSVStationSlider, RvcDispRepTDataCSVStationSlider> {
protected:
    int prepare(RvcDispRepTDataCSVStationSlider& data, RvcDbCSVStationSlider& slider) override;
    void drawPrepared(RvcDispRepTDataCSVStationSlider& data, RvcDbCSVStationSlider& slider) override;
};

/// How far the corridor reaches to both sides of the baseline, or of an offset alignment beside it. Where it has no
/// cross-section: half the usual width of the editor's windows. None: there is no such corridor.
struct SectionExtents {
    double left = 0, right = 0, height = 0;
};
std::optional<SectionExtents> getCorridorSectionExtentsAtStation(CxDbObjectId corridor, uint32_t baseline,
                                                                 CxDbObjectId offsetAlignment, double station);
