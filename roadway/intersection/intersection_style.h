// How an intersection looks: one marker where its roads cross.
#pragma once

#include "platform/styles/display.h"
#include "roadway/intersection/intersection.h"
#include "roadway/styles/roadway_style.h"

namespace styles {
inline constexpr StyleClass intersection{"RvcDbIntersectionStyle", 4145};
} // namespace styles

/// What all kinds of intersections look like: nothing.
class RvcDbIntersectionBaseStyle : public RvcRoadwayStyle {
public:
    RvcDbIntersectionBaseStyle() : RvcRoadwayStyle({1430}, {1010}) {}

protected:
    using RvcRoadwayStyle::RvcRoadwayStyle;
};

/// The marker style belongs to this style alone, and copies of it get a copy.
class RvcDbIntersectionStyle : public RvcDbIntersectionBaseStyle {
public:
    RvcDbIntersectionStyle() : RvcDbIntersectionBaseStyle({1431}, {1012}) {}

    /// The style of the marker; null when there is none.
    CxDbObjectId markerStyle() const;

    std::string displayComponentName(int component) const override;
    /// Answers for size and symbol what the marker has.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    void initStyleDefaults() override;
    void duplicateComponents() override;

    // ---- What only other modules call
    /// How the marker looks in plans or in models; nothing for other views.
    std::vector<Component> getDisplayComponents(int view) const { return componentsOf({markerStyle()}, view); }

private:
    void createMarkerStyle(CxDbObjectId from);
};

/// One draw of one intersection.
struct RvcDispRepTDataIntersBase : TesDispRepTData {};
struct RvcDispRepTDataIntersection : RvcDispRepTDataIntersBase {};

/// Draws nothing, for intersections that have no look of their own.
class RvcDbDispRepIntersectionBase : public RvcDbDispRepOf<RvcDbIntersectionBase, RvcDispRepTDataIntersBase> {
protected:
    void drawPrepared(RvcDispRepTDataIntersBase&, RvcDbIntersectionBase&) override {}
};

/// Draws the marker at the junction, as long as the side road still passes there.
class RvcDbDispRepIntersection : public RvcDbDispRepOf<RvcDbIntersection, RvcDispRepTDataIntersection> {
protected:
    void drawPrepared(RvcDispRepTDataIntersection& data, RvcDbIntersection& intersection) override;
};
