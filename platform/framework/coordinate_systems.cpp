#include "platform/framework/coordinate_systems.h"

#include "platform/host/reset.h"
#include "platform/host/rx/services.h"

#include <cmath>

namespace {

[[maybe_unused]] const bool registered = [] {
    cxrxSysRegistry()->put(typeKey<RvcCoordSysService>(), &globalState<RvcCoordSysService>());
    return true;
}();

/// Longitude and latitude as they are.
struct Geographic : CoordinateTransform {
    bool transform(double& x, double& y) const override { return std::abs(x) <= 180 && std::abs(y) <= 90; }
};

} // namespace

std::optional<std::string> RvcCoordSysService::code(const CxDbDatabase&) const { return std::nullopt; }

std::shared_ptr<const CoordinateTransform> RvcCoordSysService::transformer(const std::string& from,
                                                                           const std::string& to) const {
    return from == "LL84" && to == "LL84" ? std::make_shared<const Geographic>() : nullptr;
}
