// Where on earth a drawing lies.
#pragma once

#include "platform/host/rx/object.h"

#include <memory>
#include <optional>
#include <string>

class CxDbDatabase;

struct CoordinateTransform {
    virtual ~CoordinateTransform() = default;
    /// In place. To "LL84": longitude and latitude in degrees. False: the point has no counterpart.
    virtual bool transform(double& x, double& y) const = 0;
};

/// The host's system registry has one from the start.
///
/// It knows "LL84", longitude and latitude of WGS 84, and the zones of its transverse Mercator grid, which count metres
/// to the east and to the north: "EPSG:32601" to "EPSG:32660" in the north, "EPSG:32701" to "EPSG:32760" in the south,
/// and "EPSG:25828" to "EPSG:25838" of ETRS89, which lies within a metre of it.
class RvcCoordSysService : public CxRxObject {
public:
    /// None: the drawing has no coordinate system.
    virtual std::optional<std::string> code(const CxDbDatabase& drawing) const;
    /// False and unchanged: the code is unknown. An empty one takes the drawing's system away.
    virtual bool setCode(CxDbDatabase& drawing, const std::string& code) const;
    /// To "LL84". Null for an unknown code, and to any other system.
    virtual std::shared_ptr<const CoordinateTransform> transformer(const std::string& from,
                                                                   const std::string& to) const;
};
