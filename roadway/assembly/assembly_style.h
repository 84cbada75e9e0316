// How assemblies look: a marker style for each thing that one draws.
#pragma once

#include "roadway/styles/roadway_style.h"

/// A style of assemblies. Its marker styles belong to this style alone, and copies of it get copies of them.
class RvcDbAssemblyStyle : public RvcRoadwayStyle {
public:
    RvcDbAssemblyStyle() : RvcRoadwayStyle({1412}, {1005}) {}

    /// The marker style for one of the things that an assembly draws; null when this style has none for it.
    CxDbObjectId markerStyle(size_t component) const;

    std::string displayComponentName(int component) const override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    void initStyleDefaults() override;
    void duplicateComponents() override;
    void auditAttribute(const RvcAttribute& attribute, ReferenceAudit& audit) override;

    // ---- What only other modules call
    /// How each thing looks in plans or in models; nothing for other views.
    std::vector<Component> getDisplayComponents(int view) const;

private:
    /// Makes a marker style, as a copy of `from` if that is given.
    bool createMarkerStyle(uint32_t attributeId, CxDbObjectId from = {});
};
