// What can be picked of a drawn subassembly.
#include "platform/entities/land_entity.h"
#include "platform/host/db/open.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/subassembly/subassembly.h"

// ---- Markers

int64_t RvcImpSubassembly::addGsMarker(int64_t viewKey, SubassemblyMarker::Kind kind, uint32_t index, bool flag,
                                       bool skip) {
    // Outside the working model space, or if markers are to be skipped, nothing is filed and 0 is
    // returned.
    if (!inWorkingModelSpace(viewKey, skip)) return 0;
    return markers.add(viewKey, {.kind = kind, .index = index, .flag = flag});
}

const SubassemblyMarker* RvcImpSubassembly::markerInfo(int64_t marker) const { return markers.find(marker); }

Crvx::ErrorStatus RvcImpSubassembly::objectsAt(int64_t marker, const CxRxClass* ofClass,
                                               CxDbObjectIdArray& styles) const {
    Crvx::ErrorStatus status = RvcImpGeo::objectsAt(marker, ofClass, styles);
    // That the base class finds no style is no reason to stop, since the codes of a point may
    // still lead to some; other errors end the search.
    if (status && status != Crvx::eNoStyleAtMarker) return status;
    const SubassemblyMarker* piece = markerInfo(marker);
    // The default loop also has the kind point but no entry in the layout, so its flag rules it
    // out.
    const bool isPoint = piece && piece->kind == SubassemblyMarker::point && !piece->flag;
    const auto* point = isPoint ? layoutData.point(piece->index) : nullptr;
    const auto codeSet = open<RvcDbRoadwayStyleSet>(codeSetStyleId, Access::read);
    if (!point || !codeSet) return status;

    // One added style is enough to turn the status into eOk; if none is added, the status of the
    // base class stands.
    for (const CxDbObjectId style : codeSet->styles().of(ElementKind::point).styleIdsOf(point->codes))
        if (addStyle(style, ofClass, styles)) status = Crvx::eOk;
    return status;
}

std::optional<RvcDbSubassembly::PickedPoint> RvcDbSubassembly::pointAtGsMarker(int64_t marker) const {
    const SubassemblyMarker* piece = imp().markerInfo(marker);
    if (!piece || piece->kind != SubassemblyMarker::point) return {};
    const Point* picked = imp().layoutData.point(piece->index);
    // The index may have no point in the present layout. That is accepted for the default loop
    // alone, which then gets a default Point.
    if (!picked && !piece->flag) return {};
    return PickedPoint{piece->index, piece->flag, picked ? *picked : Point()};
}

uint32_t RvcDbSubassembly::linkAtGsMarker(int64_t marker) const {
    const SubassemblyMarker* piece = imp().markerInfo(marker);
    const bool isLink = piece && piece->kind == SubassemblyMarker::link;
    // The link is looked up again because the layout may have changed since the marker was made;
    // noIndex if it is gone.
    return isLink && imp().layoutData.link(piece->index) ? piece->index : noIndex;
}

uint32_t RvcDbSubassembly::shapeAtGsMarker(int64_t marker) const {
    const SubassemblyMarker* piece = imp().markerInfo(marker);
    const bool isShape = piece && piece->kind == SubassemblyMarker::shape;
    return isShape && imp().layoutData.shape(piece->index) ? piece->index : noIndex;
}

// ---- Object snap

CxGePoint3dArray RvcImpSubassembly::getOsnapPoints(int mode, int64_t marker) const {
    const SubassemblyMarker* piece = markerInfo(marker);
    if (!piece) return {};
    const CxGePoint3d origin = location();
    // Offset and elevation are added to the x and y of the location, and z is that of the
    // location.
    const auto placed = [&](const RvcSubassemblyPointData& point) -> CxGePoint3d {
        return {origin.x + point.y, origin.y + point.z, origin.z};
    };

    if (mode == SnapRequest::node && piece->kind == SubassemblyMarker::point) {
        if (piece->flag) return {origin};
        const RvcSubassemblyPointData* point = layoutData.point(piece->index);
        return point ? CxGePoint3dArray{placed(*point)} : CxGePoint3dArray();
    }
    const RvcSubassemblyLinkData* link =
        piece->kind == SubassemblyMarker::link ? layoutData.link(piece->index) : nullptr;
    // From here on there are only links, which answer to end and middle but not to node.
    if (!link || mode == SnapRequest::node) return {};

    CxGePoint3dArray ends;
    // Indices without a point are skipped, so the points on either side of a gap count as
    // neighbours below.
    for (const uint32_t index : link->pointIndices)
        if (const RvcSubassemblyPointData* point = layoutData.point(index)) ends.push_back(placed(*point));
    if (mode == SnapRequest::end) return ends;
    CxGePoint3dArray middles;
    // Gives one middle for each pair of neighbours: ends at (0, 0), (4, 2) and (6, 2) yield (2, 1)
    // and (5, 2). Fewer than two ends yield none.
    for (size_t i = 1; i < ends.size(); ++i)
        middles.push_back(ends[i - 1] + (ends[i] - ends[i - 1]) / 2);
    return middles;
}

Crvx::ErrorStatus RvcDbSubassembly::subGetOsnapPoints(const SnapRequest& request, CxGePoint3dArray& points) const {
    assertReadEnabled();
    using enum SnapRequest::Mode;
    if (request.mode != end && request.mode != middle && request.mode != node)
        return RvcDbBridgeImpl::subGetOsnapPoints(request, points);
    const CxGePoint3dArray found = imp().getOsnapPoints(request.mode, request.marker);
    // Adds to the points the caller already has. Finding none is still eOk.
    points.insert(points.end(), found.begin(), found.end());
    return Crvx::eOk;
}
