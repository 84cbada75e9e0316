// What the module does when drawings are saved, and what it knows of the user's hands.
#pragma once

#include "platform/host/rx/events.h"
#include "platform/services/application_parts.h"

/// Hears of the host's events as long as it lives.
class RvcRoadwayEventReactor : public CxRxEventReactor {
public:
    RvcRoadwayEventReactor() { CxRxEvent::host().add(this); }
    ~RvcRoadwayEventReactor() override { CxRxEvent::host().remove(this); }
    RvcRoadwayEventReactor(const RvcRoadwayEventReactor&) = delete;
    RvcRoadwayEventReactor& operator=(const RvcRoadwayEventReactor&) = delete;

    /// Lets subassemblies note where their code files lie, seen from the drawing and from known folders, so that files
    /// which move together still find each other. What is missing keeps its old note.
    void drawingSaving(CxDbDatabase& drawing, const std::string& path) override;
    /// Lets the solids of a copied corridor follow the copy.
    void objectsCloned(const IdMap& ids) override;
    /// Lets the solids of a corridor go with it when its making is undone.
    void objectErased(CxDbObject& object, bool erasing) override;
};

/// Tells other modules whether the user is dragging something in the drawing, see RvcRoadwayServices.
class RvcRoadwayEdInputContextReactor : public RvcEdInputContextReactor {
public:
    bool inDragSequence = false;

    void beginDragSequence() override { inDragSequence = true; }
    void endDragSequence() override { inDragSequence = false; }
};
