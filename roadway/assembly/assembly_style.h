// How assemblies look: a marker style for each thing that one draws.
#pragma once

#include "roadway/styles/roadway_style.h"

/// The marker styles belong to this style alone, and copies of it get copies of them.
class RvcDbAssemblyStyle : public RvcRoadwayStyle {
public:
    RvcDbAssemblyStyle() : RvcRoadwayStyle(1412, 1005) {}

    struct Component {
        std::string name;
        DisplayStyle display;
    };
    /// How each thing looks in plans or in models; nothing for other views.
    std::vector<Component> getDisplayComponents(int view) const;

    /// In the order of the things; null for one that the style does not have.
    CxDbObjectId markerStyle(size_t component) const;

    std::string displayComponentName(int component) const override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    void initStyleDefaults() override;
    void duplicateComponents() override;
    void auditAttribute(const RvcAttribute& attribute, ReferenceAudit& audit) override;

private:
    /// from: the style to begin with, if any.
    bool createMarkerStyle(uint32_t attributeId, CxDbObjectId from = {});
};
