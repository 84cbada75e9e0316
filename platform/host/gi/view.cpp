#include "platform/host/gi/view.h"

#include <algorithm>

CxGePoint2d View::pixelsPerUnit(const CxGePoint3d&) const {
    const double width = upperRight.x - lowerLeft.x, height = upperRight.y - lowerLeft.y;
    // A unit along an eye axis may be longer or shorter in the world.
    const auto [origin, x, y, z] = eyeToWorld.getCoordSystem();
    const double across = windowSize.x / (width * x.length()), up = windowSize.y / (height * y.length());
    return {std::isfinite(across) && across > 0 ? across : 1, std::isfinite(up) && up > 0 ? up : 1};
}

View View::of(const CxDbExtents& box, const CxGeVector3d& towardsEye) {
    View view;
    const CxGeVector3d z = towardsEye.normalized(0), x = z.perpVector().normalized(0);
    view.eyeToWorld = CxGeMatrix3d::fromCoordSystem({box.centre(), x, z.cross(x), z});
    if (box.isEmpty()) return view;
    const CxGeMatrix3d toEye = view.eyeToWorld.inverse().value_or(CxGeMatrix3d());
    CxDbExtents seen;
    for (int corner = 0; corner < 8; ++corner)
        seen.addPoint(toEye * CxGePoint3d{corner & 1 ? box.maxPoint().x : box.minPoint().x,
                                          corner & 2 ? box.maxPoint().y : box.minPoint().y,
                                          corner & 4 ? box.maxPoint().z : box.minPoint().z});
    // The box fits into the window with a margin, whatever their proportions.
    const CxGeVector3d size = seen.maxPoint() - seen.minPoint();
    double unitsPerPixel = 1.1 * std::max(size.x / view.windowSize.x, size.y / view.windowSize.y);
    if (unitsPerPixel == 0) unitsPerPixel = 0.01;
    const double halfWidth = view.windowSize.x * unitsPerPixel / 2, halfHeight = view.windowSize.y * unitsPerPixel / 2;
    view.lowerLeft = {-halfWidth, -halfHeight};
    view.upperRight = {halfWidth, halfHeight};
    return view;
}
