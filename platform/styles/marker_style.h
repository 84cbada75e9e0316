// Markers: small symbols at points.
#pragma once

#include "platform/styles/style.h"

class TesStreamCxGi;

/// Draws a circle with a cross, which is the one symbol that there is.
class RvcDbMarkerStyle : public RvcDbStyle {
public:
    /// The size of the marker in drawing units.
    double markerSize() const;
    /// Draws the marker with the traits of component 0 of the view. section: the direction along which a section is
    /// seen; without it the marker lies level.
    void drawMarker(TesStreamCxGi& out, const CxGePoint3d& place, double scale, int view,
                    const CxGeVector3d* section = nullptr) const;
    /// Provides the marker style of this name that another style owns. The owner holds it under the attribute, and its
    /// copies get copies of the marker style.
    static CxDbObjectId createComponent(uint32_t attributeId, std::string_view name, CxDbDatabase* database);

    void createDisplayComponents() override;
};
