/*
 * Stores the code of a drawing's coordinate system as an object among its named objects, and
 * converts points to longitude and latitude. The codes of systems are recognised in toGeographic:
 * setCode asks it whether a code may be stored, and transformer hands out what it makes, so a
 * system added there is accepted by both. The converters do not change after construction and
 * refuse a point out of range by returning false, with its coordinates untouched.
 */
#include "platform/framework/coordinate_systems.h"

#include "platform/common/reset.h"
#include "platform/common/text_reading.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/host/rx/services.h"

#include <array>
#include <cmath>
#include <complex>
#include <numbers>

namespace {

/// The coordinate system of a drawing, under a name of its own there; a drawing without one lies nowhere.
struct DrawingCoordinateSystem : CxDbObject {
    static constexpr std::string_view name = "RvcCoordinateSystem";
    std::string code;
    void fields(FieldList& file) override {
        CxDbObject::fields(file);
        file.value(code);
    }
};

[[maybe_unused]] const bool registered = [] {
    registerClass({typeKey<DrawingCoordinateSystem>(), "CxDbObject", "RVC_COORDINATE_SYSTEM", 25, 0,
                   make<DrawingCoordinateSystem>});
    cxrxSysRegistry()->put(typeKey<RvcCoordSysService>(), &globalState<RvcCoordSysService>());
    return true;
}();

constexpr double degree = std::numbers::pi / 180;

/// Leaves longitude and latitude as they are.
struct Geographic : CoordinateTransform {
    // The limits themselves still count as inside. A NaN fails the comparison and is refused.
    bool transform(double& x, double& y) const override { return std::abs(x) <= 180 && std::abs(y) <= 90; }
};

/// Converts from a zone of the transverse Mercator grid, by Krüger's series to the fourth power of the flattening:
/// exact to less than a millimetre as far as the neighbouring zones reach.
class GridZone : public CoordinateTransform {
public:
    // Zones are six degrees wide and zone 1 has its middle at -177: zone 32 gives 6 * 32 - 183 = 9
    // degrees east, kept in radians. Southern zones count north from 10,000 km below the equator,
    // which keeps their values positive.
    GridZone(int zone, bool isSouthern) : meridian_((6 * zone - 183) * degree), southernShift_(isSouthern ? 1e7 : 0) {}

    // Goes from the plane to a sphere, from there to the conformal latitude and the longitude, and
    // at last to the latitude on the ellipsoid. Each series is summed once, without iteration.
    bool transform(double& x, double& y) const override {
        constexpr double n = flattening / (2 - flattening), n2 = n * n, n3 = n2 * n, n4 = n3 * n;
        constexpr double radius = equator / (1 + n) * (1 + n2 / 4 + n4 / 64);
        constexpr std::array toSphere{n / 2 - 2 * n2 / 3 + 37 * n3 / 96 - n4 / 360, n2 / 48 + n3 / 15 - 437 * n4 / 1440,
                                      17 * n3 / 480 - 37 * n4 / 840, 4397 * n4 / 161280};
        constexpr std::array toEllipsoid{2 * n - 2 * n2 / 3 - 2 * n3 + 116 * n4 / 45,
                                         7 * n2 / 3 - 8 * n3 / 5 - 227 * n4 / 45, 56 * n3 / 15 - 136 * n4 / 35,
                                         4279 * n4 / 630};
        // The middle of a zone has the east value 500,000, so x = 500,000 gives east = 0 and the
        // longitude of the meridian itself.
        const double east = x - 500'000, north = y - southernShift_;
        // The comparisons are negated so that a NaN is refused as well; `>` would let it through.
        if (!(std::abs(east) <= farthestEast) || !(std::abs(north) <= 1e7)) return false;

        // North is the real part and east the imaginary one; the formulas below rely on this
        // order.
        const std::complex<double> plane(north / (scale * radius), east / (scale * radius));
        std::complex<double> sphere = plane;
        // The sines take the unchanged `plane`, not the sum so far; the coefficients are made for
        // that. The same holds for `conformal` in the second series.
        for (size_t j = 0; j < toSphere.size(); ++j)
            sphere -= toSphere[j] * std::sin(2.0 * (j + 1) * plane);
        // cosh is at least 1, so the argument of asin stays within -1 to 1.
        const double conformal = std::asin(std::sin(sphere.real()) / std::cosh(sphere.imag()));
        double latitude = conformal;
        for (size_t j = 0; j < toEllipsoid.size(); ++j)
            latitude += toEllipsoid[j] * std::sin(2.0 * (j + 1) * conformal);
        const double longitude = meridian_ + std::atan2(std::sinh(sphere.imag()), std::cos(sphere.real()));
        // Brings the longitude back into -180 to 180 where a point lies across the date line: 177
        // + 4 = 181 becomes -179.
        x = std::remainder(longitude / degree, 360);
        y = latitude / degree;
        return true;
    }

private:
    static constexpr double equator = 6378137, flattening = 1 / 298.257223563, scale = 0.9996;
    static constexpr double farthestEast = 1e6; // nobody measures farther from the middle of a zone

    double meridian_, southernShift_;
};

std::shared_ptr<const CoordinateTransform> toGeographic(std::string_view code) {
    constexpr std::string_view registry = "EPSG:";
    struct Zones {
        int before, first, last;
        bool isSouthern;
    };
    // The zone is the number less `before`: 32632 - 32600 = 32. 32661 would be zone 61 and fits no
    // row, so it is unknown.
    constexpr Zones grids[] = {{32600, 1, 60, false}, {32700, 1, 60, true}, {25800, 28, 38, false}};
    if (code == "LL84") return std::make_shared<const Geographic>();
    if (!code.starts_with(registry)) return nullptr;
    // Text that is no number becomes 0, which gives a negative zone in each row and so ends as an
    // unknown code.
    const int number = RvcWin32Utils::toInteger(code.substr(registry.size())).value_or(0);
    for (const Zones& grid : grids)
        if (const int zone = number - grid.before; zone >= grid.first && zone <= grid.last)
            return std::make_shared<const GridZone>(zone, grid.isSouthern);
    return nullptr;
}

} // namespace

std::optional<std::string> RvcCoordSysService::code(const CxDbDatabase& drawing) const {
    const auto objects = open<ObjectDictionary>(drawing.namedObjects(), Access::read);
    const CxDbObjectId id = objects ? objects->find(DrawingCoordinateSystem::name) : CxDbObjectId();
    const auto system = open<DrawingCoordinateSystem>(id, Access::read);
    return system ? std::optional(system->code) : std::nullopt;
}

bool RvcCoordSysService::setCode(CxDbDatabase& drawing, const std::string& code) const {
    // Tested before anything is opened for write, so that an unknown code leaves the drawing as it
    // was.
    if (!code.empty() && !toGeographic(code)) return false;
    const auto objects = open<ObjectDictionary>(drawing.namedObjects(), Access::write);
    if (!objects) return false;
    // Taking the system away succeeds also when the drawing had none.
    if (code.empty()) {
        if (const auto old = open<CxDbObject>(objects->find(DrawingCoordinateSystem::name), Access::write))
            old->erase();
        return true;
    }
    auto system = std::make_unique<DrawingCoordinateSystem>();
    system->code = code;
    return static_cast<bool>(objects->set(DrawingCoordinateSystem::name, std::move(system)));
}

std::shared_ptr<const CoordinateTransform> RvcCoordSysService::transformer(const std::string& from,
                                                                           const std::string& to) const {
    // From "LL84" to itself there is a converter too, which only checks the range.
    return to == "LL84" ? toGeographic(from) : nullptr;
}
