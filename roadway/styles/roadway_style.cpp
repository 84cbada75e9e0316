/*
 * Holds what the roadway styles have in common: the text for their type, their class id, the
 * setting up of components, and the handling of the markers that they refer to.
 */
#include "roadway/styles/roadway_style.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/relations.h"
#include "platform/styles/marker_style.h"
#include "roadway/common/texts.h"

#include <algorithm>

bool RvcRoadwayStyle::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    if (attribute.id() != attr::styleType) return RvcDbStyle::getAttribute(attribute, context);
    attribute = RvcAttribute(attr::styleType, resourceText(typeText_));
    return true;
}

Crvx::ErrorStatus RvcRoadwayStyle::subGetClassID(Guid& id) const { return automationClassId(classIdText_, id); }

CxDbObjectIdArray RvcRoadwayStyle::companions() const {
    ReferenceCollector used;
    collectStyleReferences(used);
    CxDbObjectIdArray made = used.ids();
    // Keeps only markers that are flagged as belonging to something else and that no object but
    // this style depends on. A marker shared by two styles is thus a companion of neither. Erased
    // markers are opened too, so erasing one does not drop it from the list.
    std::erase_if(made, [&](CxDbObjectId id) {
        const auto marker = open<RvcDbMarkerStyle>(id, Access::read, {.acceptErased = true});
        const auto isOther = [&](CxDbObjectId user) { return user != objectId(); };
        return !marker || !valueOf(*marker, attr::belongsToOther, false) ||
               std::ranges::any_of(dependentsOf(id), isOther);
    });
    return made;
}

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
        // Markers that cannot be opened or have no display in this view are left out, but names go
        // by position in the list: if the second of three fails, the names are those of components
        // 0 and 2.
        const auto marker = open<RvcDbMarkerStyle>(markers[component], Access::read);
        if (const DisplayStyle* display = marker ? marker->displayComponent(0, view) : nullptr)
            components.push_back({displayComponentName(static_cast<int>(component)), *display});
    }
    return components;
}
