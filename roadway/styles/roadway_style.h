// What the styles of roads have in common.
#pragma once

#include "platform/styles/style.h"

#include <initializer_list>

/// How a component of a new style looks.
struct ComponentLook {
    int component, view;
    uint16_t colour;
    bool visible = true;
};

class RvcRoadwayStyle : public RvcDbStyle {
public:
    /// Answers what this class of styles is called; all else as other styles do.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    Crvx::ErrorStatus subGetClassID(Guid& id) const override;
    /// The marker styles that were made for this style and that nobody else uses.
    CxDbObjectIdArray companions() const override;

    /// How one component of the style looks.
    struct Component {
        std::string name;
        DisplayStyle display;
    };

protected:
    /// Takes the texts that hold the name of the class and its automation id.
    RvcRoadwayStyle(const ResourceText& typeText, const ResourceText& classIdText)
        : typeText_(typeText),
          classIdText_(classIdText) {}
    void addComponents(std::initializer_list<ComponentLook> looks);
    /// Tells how components look for which the style has marker styles, in plans or in models. Other views have none.
    std::vector<Component> componentsOf(const CxDbObjectIdArray& markers, int view) const;

private:
    ResourceText typeText_, classIdText_;
};
