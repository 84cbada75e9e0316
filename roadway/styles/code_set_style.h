// The style that says how the codes of cross-sections look.
#pragma once

#include "roadway/styles/code_set_style_data.h"
#include "roadway/styles/roadway_style.h"

class RvcDbRoadwayStyleSet : public RvcRoadwayStyle {
public:
    RvcDbRoadwayStyleSet() : RvcRoadwayStyle({1435}, {60120}) {}

    const RvcRoadwayStyleSetData& styles() const {
        assertReadEnabled();
        return styles_;
    }
    /// The styles for a change; needs write access. Whoever is drawn with the style hears of it.
    RvcRoadwayStyleSetData& editStyles();

    /// Sets an attribute; some set all styles or labels of one kind at once.
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;

    void initStyleDefaults() override;
    void collectStyleReferences(ReferenceCollector& references) const override;
    /// Checks the styles of codes: where one is missing or of another class the default one takes its place. What has
    /// no code is not checked.
    Crvx::ErrorStatus audit(CxDbAuditInfo& info) override;
    void fields(FieldList& file) override;

private:
    /// Fills in the styles that a file left open.
    void completeStyles(uint16_t version);

    RvcRoadwayStyleSetData styles_;
};

/// The description of a code; "" when the style has no such code, or does not open.
std::string codeDescription(CxDbObjectId codeSetStyle, ElementKind kind, std::string_view code);
