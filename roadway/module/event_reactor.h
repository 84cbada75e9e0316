// What the module does when drawings are saved.
#pragma once

#include "platform/host/rx/events.h"

/// Hears of the host's events as long as it lives.
class RvcRoadwayEventReactor : public CxRxEventReactor {
public:
    RvcRoadwayEventReactor() { CxRxEvent::host().add(this); }
    ~RvcRoadwayEventReactor() override { CxRxEvent::host().remove(this); }
    RvcRoadwayEventReactor(const RvcRoadwayEventReactor&) = delete;
    RvcRoadwayEventReactor& operator=(const RvcRoadwayEventReactor&) = delete;

    /// Subassemblies note where their code files lie, seen from the drawing and from known folders, so that files which
    /// move together still find each other. What is missing keeps its old note.
    void drawingSaving(CxDbDatabase& drawing, const std::string& path) override;
};
