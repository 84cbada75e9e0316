// Everything that can be drawn.
#pragma once

#include "platform/host/rx/object.h"

class CxGiWorldDraw;
class CxGiViewportDraw;

class CxGiDrawable : public CxRxObject {
public:
    /// Draws for all viewports. False: they show different pictures, so subViewportDraw is asked too, once for each.
    virtual bool subWorldDraw(CxGiWorldDraw&) { return true; }
    virtual void subViewportDraw(CxGiViewportDraw&) {}
};
