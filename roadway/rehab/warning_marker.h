// What stands beside a cross-section of a renewed pavement: warnings, and notes of users.
//
// A user interface places them while it shows its checks. Their text and place are not filed.
#pragma once

#include "platform/entities/entity.h"
#include "platform/geometry/matrix.h"
#include "platform/labels/label.h"
#include "platform/labels/text_note.h"
#include "platform/styles/display.h"
#include "roadway/rehab/recognition.h"

#include <vector>

class RvcDbRehabWarningMarker : public RvcDbEntity {
public:
    CxGePoint3d location;   // of the text
    CxGeMatrix3d transform; // of all that it draws

    /// Says what is off beyond the limits of the drawing; says nothing when all is well. Without a subassembly the note
    /// stays as it is.
    void updateWarningNote(CxDbObjectId subassembly, const RehabValues& slopeCorrections, bool isRight,
                           std::optional<double> relativeGradient, std::optional<double> laneBreak);

    const std::vector<TesTextItem>& textItems() const { return items_; }

private:
    std::vector<TesTextItem> items_;
};

/// Hides the marker of the object that a user interface shows by itself.
class RvcDbDispRepRehabWarningMarker : public RvcDbDispRepOf<RvcDbRehabWarningMarker> {
protected:
    int prepare(TesDispRepTData& data, RvcDbRehabWarningMarker& marker) override;
    void drawPrepared(TesDispRepTData& data, RvcDbRehabWarningMarker& marker) override;
};

class RvcImpRehabNoteLabel : public RvcImpNoteLabel {
public:
    CxDbObjectId anchorId() const override;
};
/// A note of a user beside a cross-section, which stays where it was put.
class RvcDbRehabNoteLabel : public RvcDbBridgeImpl<RvcDbNoteLabel, RvcImpRehabNoteLabel> {
public:
    bool excludesFilterObject = true; // else it is shown for that object only, see DisplayFilter
    CxGeMatrix3d transform;

    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d&) override { return Crvx::eOk; }
};
class RvcDbViewRehabNoteLabel : public RvcDbViewLabeling {
public:
    CxRxClass* drawnClass() const override { return desc<RvcDbRehabNoteLabel>(); }

protected:
    bool isVisible(const RvcDbLabeling& label) const override;
    void drawPrepared(TesDispRepTData& data, RvcDbLabeling& label) override;
};
