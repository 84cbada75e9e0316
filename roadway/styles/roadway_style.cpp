#include "roadway/styles/roadway_style.h"

#include "platform/base/attribute_ids.h"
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
