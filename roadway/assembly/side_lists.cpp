#include "roadway/assembly/side_lists.h"

#include "platform/framework/texts.h"
#include "platform/host/db/open.h"
#include "platform/math/fuzzy.h"
#include "roadway/assembly/assembly.h"

#include <algorithm>
#include <cmath>

bool SubassemblyKey::matches(const RvcDbSubassembly& subassembly) const {
    return !name.empty() && sameText(name, subassembly.subassemblyName()) && (!side || *side == subassembly.side(true));
}

SideExtents subassemblySideExtents(CxDbObjectId assemblyId, CxDbObjectId subassemblyId) {
    const auto subassembly = open<RvcDbSubassembly>(subassemblyId, Access::read);
    const auto assembly = open<RvcDbAssembly>(assemblyId, Access::read);
    const auto placement = subassembly && assembly ? subassembly->getPlacement(true) : std::nullopt;
    if (!placement) return {};

    constexpr double tolerance = 0.0001;
    CxDbExtents left, right; // only their x is looked at
    for (const RvcSubassemblyPointData& point : subassembly->subassemblyData().points()) {
        const double offset = (*placement * point.position()).x - assembly->location().x;
        if (RvcGeUtils::fuzzyLessThanEq(offset, 0, tolerance)) left.addPoint({offset, 0, 0});
        if (RvcGeUtils::fuzzyGreaterThanEq(offset, 0, tolerance)) right.addPoint({offset, 0, 0});
    }
    const auto hasWidth = [](const CxDbExtents& side) {
        return !side.isEmpty() && side.maxPoint().x - side.minPoint().x > tolerance;
    };
    SideExtents extents;
    if (hasWidth(left)) extents.left = std::abs(left.maxPoint().x);
    if (hasWidth(right)) extents.right = std::abs(right.minPoint().x);
    return extents;
}

void RvcTransitionContinuity::follow(SubassemblyKey key) {
    key_ = std::move(key);
    lists_.clear();
}

const RvcTransitionContinuity::SideLists& RvcTransitionContinuity::sideListsOfRegion(uint32_t region) {
    static const SideLists none;
    const auto found = regions_.find(region);
    if (found == regions_.end()) return none;
    const auto [place, isNew] = lists_.try_emplace(region);
    SideLists& lists = place->second;
    if (!isNew) return lists;

    for (const CxDbObjectId id : found->second.subassemblyIds) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        if (!subassembly || !key_.matches(*subassembly)) continue;
        const SideExtents extents = subassemblySideExtents(found->second.assemblyId, id);
        if (extents.left) lists.left.push_back({id, *extents.left});
        if (extents.right) lists.right.push_back({id, *extents.right});
    }
    for (std::vector<Entry>* side : {&lists.left, &lists.right}) {
        std::ranges::stable_sort(*side, {}, &Entry::distance);
        if (order_ == Order::fromOutside) std::ranges::reverse(*side);
    }
    return lists;
}
