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

/// The host's system registry has one from the start, which knows "LL84" only and gives drawings no coordinate system.
class RvcCoordSysService : public CxRxObject {
public:
    /// None: the drawing has no coordinate system.
    virtual std::optional<std::string> code(const CxDbDatabase& drawing) const;
    /// Null for an unknown code.
    virtual std::shared_ptr<const CoordinateTransform> transformer(const std::string& from,
                                                                   const std::string& to) const;
};
