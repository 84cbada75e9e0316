// The points by which users move an assembly and its baselines.
#include "platform/framework/resource_texts.h"
#include "platform/host/db/open.h"
#include "platform/labels/label_properties.h"
#include "roadway/assembly/assembly.h"

#include <cmath>
#include <set>

namespace {

enum GripIndex { insertionPoint = 0, toggle = 1, mainBaseline = 2, firstOffsetBaseline = 3 };

/// The grip that switches what the grip at the insertion point moves: the assembly, or the main baseline there.
class RvcAssemblyGrip : public RvcDbGripData2 {
public:
    explicit RvcAssemblyGrip(bool movesBaseline) : movesBaseline_(movesBaseline) {
        index = toggle;
        appearance = toggles;
        flags = 0x11; // these two are the host's numbers for a grip that one clicks
        option = 0x209;
    }
    Crvx::ErrorStatus onHotGrip(CxDbObjectId entity) override {
        const auto assembly = open<RvcDbAssembly>(entity, Access::write);
        if (assembly) assembly->setInsertionGripMovesBaseline(!movesBaseline_);
        return assembly.status();
    }
    std::string tooltip() const override {
        constexpr ResourceText showInsertionGrip{1464}, showBaselineGrip{1465};
        return resourceText(movesBaseline_ ? showInsertionGrip : showBaselineGrip);
    }

private:
    bool movesBaseline_;
};

Grip gripAt(const CxGePoint3d& point, int index) {
    auto data = std::make_shared<RvcDbGripData2>();
    data->index = index;
    if (index != insertionPoint) data->appearance = RvcDbGripData::moves;
    return {point, std::move(data)};
}

CxGeVector3d offsetOf(const RvcAssemblyBaseline& baseline) { return {baseline.offset, baseline.elevation, 0}; }

RvcAssemblyBaseline moved(RvcAssemblyBaseline baseline, const CxGeVector3d& by) {
    baseline.offset += by.x;
    baseline.elevation += by.y;
    return baseline;
}

/// The offset of a baseline that was moved: 0 close to the insertion point, with which it then shares its grip.
double snapped(double offset) { return std::abs(offset) <= CxGeContext::gTol.equalPoint ? 0 : offset; }

} // namespace

Crvx::ErrorStatus RvcDbAssembly::subGetGripPoints(const GripRequest& request, std::vector<Grip>& grips) const {
    const RvcAssemblyData& structure = getAssemblyData();
    const CxGePoint3d place = location(), main = place + offsetOf(structure.getMainBaseline());
    if (main == place) {
        const double above = 4.0 * request.gripSize * request.viewUnitSize;
        const bool movesBaseline = insertionGripMovesBaseline();
        grips.push_back({place + CxGeVector3d{0, above, 0}, std::make_shared<RvcAssemblyGrip>(movesBaseline)});
        grips.push_back(gripAt(place, movesBaseline ? mainBaseline : insertionPoint));
    } else {
        grips.push_back(gripAt(place, insertionPoint));
        grips.push_back(gripAt(main, mainBaseline));
    }
    int index = firstOffsetBaseline;
    for (const RvcAssemblyBaseline& baseline : structure.offsetBaselines())
        grips.push_back(gripAt(main + offsetOf(baseline), index++));
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcDbAssembly::subMoveGripPointsAt(std::span<const Grip> grips, const CxGeVector3d& offset) {
    if (offset.isZero()) return Crvx::eOk;
    std::set<int> held;
    for (const Grip& grip : grips)
        if (const auto* data = dynamic_cast<const RvcDbGripData*>(grip.data.get())) held.insert(data->index);

    // The insertion point carries the main baseline, and that the others.
    RvcAssemblyData structure = getAssemblyData();
    if (held.contains(insertionPoint)) {
        setLocation(location() + offset);
    } else if (held.contains(mainBaseline)) {
        RvcAssemblyBaseline main = moved(structure.getMainBaseline(), offset);
        main.offset = snapped(main.offset);
        main.elevation = snapped(main.elevation);
        structure.setMainBaseline(main);
    } else {
        for (uint32_t place = 0; place < structure.offsetBaselineCount(); ++place)
            if (held.contains(firstOffsetBaseline + static_cast<int>(place)))
                structure.setOffsetBaselineAt(place, moved(*structure.offsetBaselineAt(place), offset));
    }
    setAssemblyData(structure);
    return Crvx::eOk;
}
