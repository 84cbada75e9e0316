// Areas of surfaces that users draw.
#pragma once

#include "platform/host/db/object.h"
#include "platform/surfaces/tin.h"

#include <string>

/// Gives a surface a boundary along curves of the drawing: whenever one of these changes, the surface has it anew, and
/// without them it has none. It stands in a dictionary of the drawing; `RvcDbSurface::addRegionReactor` tells the
/// surface.
class RvcDbRegionPersistentReactor : public CxDbObject {
public:
    std::string name, description;
    CxDbObjectId surface;
    CxDbObjectIdArray boundaries; // one closed line together
    int32_t number = RvcSurface::show;
    // Kept for others
    double distance = 0;
    CxDbObjectId source;
    bool flag = false;

    /// The key by which the surface knows the boundary.
    const Guid& guid() const { return guid_; }
    /// The closed line along the curves; empty while a curve is missing, or the object is erased.
    CxGePoint3dArray boundaryPolygon() const;

    void fields(FieldList& file) override;

private:
    Guid guid_ = Guid::create();
};
