// Markers: small symbols at points.
#pragma once

#include "platform/styles/style.h"

#include <functional>

class TesStreamCxGi;

/// Draws a circle with a cross, which is the one symbol that there is.
class RvcDbMarkerStyle : public RvcDbStyle {
public:
    /// The size of the marker in drawing units. Without one of its own the drawing is asked: who draws thousands of
    /// markers asks once.
    double markerSize() const;
    /// Draws the marker with the traits of component 0 of the view. section: the direction along which a section is
    /// seen; without it the marker lies level.
    void drawMarker(TesStreamCxGi& out, const CxGePoint3d& place, double size, int view,
                    const CxGeVector3d* section = nullptr) const;
    /// Gives another style a marker style of its own, which it holds under the attribute: a copy, or a new one that
    /// `look` completes when there is none to copy.
    static bool createFor(RvcDbStyle& owner, uint32_t attributeId, CxDbObjectId copied,
                          const std::function<void(RvcDbMarkerStyle&)>& look);

    void createDisplayComponents() override;
};
