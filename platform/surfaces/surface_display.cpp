// How surfaces are drawn: contours inside their outline, or their triangles where the view is shaded.
#include "platform/geometry/line_combine.h"
#include "platform/geometry/round_step.h"
#include "platform/styles/display.h"
#include "platform/styles/style.h"
#include "platform/surfaces/surface_entity.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace {

constexpr double mostContours = 40;

using Corners = std::array<CxGePoint3d, 3>;

std::vector<Corners> trianglesOf(const RvcSurfaceTin& surface) {
    std::vector<Corners> triangles;
    for (uint32_t i = 0; i < surface.triangleCount(); ++i) {
        if (surface.getDeletedFlag(i)) continue;
        const auto [a, b, c] = surface.getPoints(i);
        triangles.push_back({surface.getPoint3d(a), surface.getPoint3d(b), surface.getPoint3d(c)});
    }
    return triangles;
}

/// Finds where the edge between two corners has the elevation. Both triangles at an edge name its corners in one order,
/// and so get the same point.
CxGePoint3d crossing(CxGePoint3d low, CxGePoint3d high, double elevation) {
    if (low.z > high.z) std::swap(low, high);
    return low + (high - low) * ((elevation - low.z) / (high.z - low.z));
}

/// Adds the contours through one triangle. A corner at the very elevation counts as lying above it, so no contour runs
/// along an edge.
void addContours(const Corners& corners, double interval, std::map<double, RvcLineCombine>& contours) {
    const auto [lowest, highest] = std::ranges::minmax({corners[0].z, corners[1].z, corners[2].z});
    const double first = std::floor(lowest / interval) + 1;
    // At elevations beyond all roads a step may be too small to lead anywhere.
    for (int step = 0; (first + step) * interval <= highest && step <= 2 * mostContours; ++step) {
        const double elevation = (first + step) * interval;
        CxGePoint3dArray ends;
        for (size_t i = 0; i < 3; ++i) {
            const CxGePoint3d &from = corners[i], &to = corners[(i + 1) % 3];
            if ((from.z < elevation) != (to.z < elevation)) ends.push_back(crossing(from, to, elevation));
        }
        if (ends.size() == 2) contours[elevation].go(ends[0], ends[1]);
    }
}

void drawContours(TesStreamCxGi& stream, const std::vector<Corners>& triangles) {
    double lowest = std::numeric_limits<double>::max(), highest = std::numeric_limits<double>::lowest();
    for (const Corners& corners : triangles)
        for (const CxGePoint3d& corner : corners) {
            lowest = std::min(lowest, corner.z);
            highest = std::max(highest, corner.z);
        }
    if (!(highest - lowest > 1e-6)) return;
    std::map<double, RvcLineCombine> contours;
    const double interval = roundStep((highest - lowest) / mostContours);
    for (const Corners& corners : triangles)
        addContours(corners, interval, contours);
    for (auto& [elevation, lines] : contours)
        for (const CxGePoint3dArray& line : lines.flush())
            stream.polyline(line);
}

void drawShell(TesStreamCxGi& stream, const std::vector<Corners>& triangles) {
    CxGePoint3dArray points;
    std::vector<int32_t> faces;
    for (const Corners& corners : triangles) {
        faces.push_back(3);
        for (const CxGePoint3d& corner : corners) {
            faces.push_back(static_cast<int32_t>(points.size()));
            points.push_back(corner);
        }
    }
    stream.shell(points, faces);
}

} // namespace

class RvcDbDispRepSurfaceTin : public RvcDbDispRepOf<RvcDbSurfaceTin> {
protected:
    void drawPrepared(TesDispRepTData& data, RvcDbSurfaceTin& entity) override {
        TesStreamCxGi& stream = *data.stream;
        const RvcSurfaceTin& surface = entity.surface();
        const auto style = open<RvcDbSurfaceStyle>(entity.styleId(), Access::read);
        const DisplayStyle* display = style ? style->displayComponent(0, styleView(stream)) : nullptr;
        if (display && !stream.isDisplayStyleVisible(*display)) return;
        const std::vector<Corners> triangles = trianglesOf(surface);
        if (triangles.empty()) return;
        const TraitsScope ofStyle = display ? stream.pushDisplayStyle(*display) : TraitsScope(stream);
        if (stream.isShaded()) return drawShell(stream, triangles);
        for (const CxGePoint3dArray& ring : surface.borders())
            stream.polyline(ring, true);
        drawContours(stream, triangles);
    }
};
[[maybe_unused]] static const bool registered = registerClass(
    {"RvcDbDispRepSurfaceTin", "RvcDbDispRep", "RVC_DISP_REP_SURFACE_TIN", 25, 0, make<RvcDbDispRepSurfaceTin>});
