// Where on earth a drawing lies.
#pragma once

#include "platform/host/rx/object.h"

#include <memory>
#include <optional>
#include <string>

class CxDbDatabase;

struct CoordinateTransform {
    virtual ~CoordinateTransform() = default;
    /// Converts a point in place; to "LL84" into longitude and latitude in degrees. False: it has no counterpart.
    virtual bool transform(double& x, double& y) const = 0;
};

/// Knows the coordinate systems of drawings. The host's system registry has one from the start.
///
/// It knows "LL84", longitude and latitude of WGS 84, and the zones of its transverse Mercator grid, which count metres
/// to the east and to the north: "EPSG:32601" to "EPSG:32660" in the north, "EPSG:32701" to "EPSG:32760" in the south,
/// and "EPSG:25828" to "EPSG:25838" of ETRS89, which lies within a metre of it.
class RvcCoordSysService : public CxRxObject {
public:
    /// The code of the drawing's coordinate system; none: it has no such system.
    virtual std::optional<std::string> code(const CxDbDatabase& drawing) const;
    /// Changes the drawing's system; an empty code takes it away. False and unchanged: the code is unknown.
    virtual bool setCode(CxDbDatabase& drawing, const std::string& code) const;
    /// Makes what converts to "LL84". Null for an unknown code, and to any other system.
    virtual std::shared_ptr<const CoordinateTransform> transformer(const std::string& from,
                                                                   const std::string& to) const;
};
