// What a user has on the screen.
#pragma once

#include "platform/host/rx/events.h"
#include "tests/days/sight.h"

#include <map>
#include <set>

/// The pictures of all entities of a drawing. Like a host program it draws only those anew that were modified, or
/// marked to be drawn again; and everything when a layer has changed.
class Screen : public CxRxEventReactor {
public:
    Screen() { CxRxEvent::host().add(this); }
    ~Screen() override { CxRxEvent::host().remove(this); }
    void objectModified(CxDbObject& object) override;

    /// Draws what has to be drawn anew. Says which other entities look otherwise than on the screen; "" when all is
    /// well.
    std::string refresh(CxDbDatabase& drawing);
    void clear() { seen_.clear(); }

private:
    std::set<CxDbObjectId> modified_;
    std::map<CxDbObjectId, SeenThing> seen_;
};
