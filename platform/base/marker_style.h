// Markers: small symbols at points.
#pragma once

#include "platform/base/style.h"

class TesStreamCxGi;

/// Draws a circle with a cross, which is the one symbol that there is.
class RvcDbMarkerStyle : public RvcDbStyle {
public:
    /// In drawing units.
    double markerSize() const;
    /// With the traits of component 0 of the view. section: the direction along which a section is seen; else the
    /// marker lies level.
    void drawMarker(TesStreamCxGi& out, const CxGePoint3d& place, double scale, int view,
                    const CxGeVector3d* section = nullptr) const;
    /// A marker style of this name that another style owns: that one holds it under the attribute, and copies of the
    /// one get copies of the other.
    static CxDbObjectId createComponent(uint32_t attributeId, std::string_view name, CxDbDatabase* database);

    void createDisplayComponents() override;
};
