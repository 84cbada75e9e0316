// Everything that can be drawn.
#pragma once

#include "platform/host/rx/object.h"

class CxGiWorldDraw;
class CxGiViewportDraw;

class CxGiDrawable : public CxRxObject {
public:
    /// False: the picture differs between viewports, so subViewportDraw is asked too, once for each viewport.
    virtual bool subWorldDraw(CxGiWorldDraw&) { return true; }
    virtual void subViewportDraw(CxGiViewportDraw&) {}
};
