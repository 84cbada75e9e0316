#include "roadway/exchange/surface_kml.h"

#include "platform/common/text.h"
#include "platform/files/files.h"
#include "platform/framework/coordinate_systems.h"
#include "platform/host/db/database.h"
#include "platform/host/rx/services.h"
#include "platform/settings/units.h"
#include "platform/surfaces/tin.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"

namespace {

constexpr const char* head = R"(<?xml version="1.0" encoding="UTF-8"?>
<kml xmlns="http://earth.google.com/kml/2.0">
  <Document>
    <Folder>
      <name>Morvane Vantrel Corridor</name>
      <visibility>1</visibility>
      <open>1</open>
)";
constexpr const char* tail = R"(    </Folder>
  </Document>
</kml>
)";
constexpr const char* placemark = R"(      <Placemark>
        <name>element_%1$d</name>
        <visibility>1</visibility>
        <styleUrl>#khStyle530</styleUrl>
        <Polygon id="khPolygon%1$d">
          <altitudeMode>absolute</altitudeMode>
          <outerBoundaryIs>
            <LinearRing id="khLinearRing%1$d">
              <coordinates>
                %2$s
              </coordinates>
            </LinearRing>
          </outerBoundaryIs>
        </Polygon>
      </Placemark>
)";

struct Earth {
    std::shared_ptr<const CoordinateTransform> transform; // null: nobody knows where the drawing lies
    double scale = 1;                                     // from its unit to that of its coordinate system
    double metres = 1;                                    // of a unit: elevations on earth count in them
};
Earth earthBelow(const CxDbDatabase& drawing) {
    constexpr std::string_view degrees = "LL84";
    const auto* systems = service<RvcCoordSysService>();
    const auto code = systems ? systems->code(drawing) : std::nullopt;
    if (!code) return {};
    const double metres = convertUnits(1, linearUnit(&drawing), unit::metre);
    return {systems->transformer(*code, std::string(degrees)), *code == degrees ? 1 : metres, metres};
}

/// The corners of a triangle, the first one again at the end. Empty: one of them lies nowhere on earth.
std::string ringOf(const RvcSurfaceTin& surface, uint32_t triangle, const Earth& earth) {
    std::string ring, first;
    for (const uint32_t point : surface.getPoints(triangle)) {
        CxGePoint3d corner = surface.getPoint3d(point);
        double x = corner.x * earth.scale, y = corner.y * earth.scale;
        if (!earth.transform->transform(x, y)) return {};
        const std::string text = formatText("%.6lf,%.6lf,%.6lf", x, y, corner.z * earth.metres);
        if (first.empty()) first = text;
        ring += text + " ";
    }
    return ring + first;
}

} // namespace

bool exportCorridorSurfaceToKml(const RvcDbCorridor& corridor, const RvcFilename& file) {
    corridor.assertReadEnabled();
    std::string text = head;
    const Earth earth = corridor.database() ? earthBelow(*corridor.database()) : Earth();
    uint32_t first = 0;
    while (first < corridor.surfaces().size() && !corridor.surfaces()[first].keepsSurface)
        ++first;
    RvcSurfaceTin surface;
    if (earth.transform && corridor.getSurfaceTinAt(first, surface)) {
        uint32_t number = 0;
        for (uint32_t triangle = 0; triangle < surface.triangleCount(); ++triangle) {
            if (surface.getDeletedFlag(triangle)) continue;
            const std::string ring = ringOf(surface, triangle, earth);
            if (!ring.empty()) text += formatText(placemark, ++number, ring);
        }
    }
    return RvcWin32Utils::replaceFile(file, text + tail);
}
