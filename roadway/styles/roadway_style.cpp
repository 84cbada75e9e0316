#include "roadway/styles/roadway_style.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/styles/marker_style.h"
#include "roadway/common/texts.h"

bool RvcRoadwayStyle::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    if (attribute.id() != attr::styleType) return RvcDbStyle::getAttribute(attribute, context);
    attribute = RvcAttribute(attr::styleType, roadwayText(typeText_));
    return true;
}

Crvx::ErrorStatus RvcRoadwayStyle::subGetClassID(Guid& id) const { return automationClassId(classIdText_, id); }

void RvcRoadwayStyle::addComponents(std::initializer_list<ComponentLook> looks) {
    for (const ComponentLook& look : looks) {
        DisplayStyle& display = addDisplayComponent(look.component, look.view);
        display.colour = look.colour;
        display.visible = look.visible;
    }
}

std::vector<RvcRoadwayStyle::Component> RvcRoadwayStyle::componentsOf(const CxDbObjectIdArray& markers,
                                                                      int view) const {
    std::vector<Component> components;
    if (view != StyleView::plan && view != StyleView::model) return components;
    for (size_t component = 0; component < markers.size(); ++component) {
        const auto marker = open<RvcDbMarkerStyle>(markers[component], Access::read);
        if (const DisplayStyle* display = marker ? marker->displayComponent(0, view) : nullptr)
            components.push_back({displayComponentName(static_cast<int>(component)), *display});
    }
    return components;
}
