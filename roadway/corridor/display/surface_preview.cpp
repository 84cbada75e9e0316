#include "roadway/corridor/display/surface_preview.h"

#include "platform/framework/display.h"
#include "platform/surfaces/tin.h"

void drawTinPreview(TesStreamCxGi& out, std::span<const CxGePoint3d> points, const CxGePoint3dArray& boundary,
                    CxDbObjectId material) {
    RvcSurfaceTin surface;
    surface.addPointArray(points);
    if (!surface.addBoundary(boundary, RvcSurfaceTin::outer)) return;
    CxGePoint3dArray vertices;
    for (uint32_t i = 0; i < surface.getNumberOfPoints(); ++i)
        vertices.push_back(surface.getPoint3d(i));
    std::vector<int32_t> faces;
    std::vector<CxGeVector3d> normals;
    for (uint32_t i = 0; i < surface.triangleCount(); ++i) {
        if (surface.getDeletedFlag(i)) continue;
        const auto [a, b, c] = surface.getPoints(i);
        for (const uint32_t number : {3u, a, b, c})
            faces.push_back(static_cast<int32_t>(number));
        normals.push_back((vertices[b] - vertices[a]).cross(vertices[c] - vertices[b]));
    }
    if (faces.empty()) return;
    const TraitsScope ofSurface(out);
    out.traits.material = material;
    out.traits.mapsMaterial = true;
    const std::vector<CxCmColor> colours(normals.size(), out.traits.trueColor);
    out.shell(vertices, faces, colours, normals);
}
