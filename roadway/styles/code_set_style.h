// The style that says how the codes of cross-sections look.
#pragma once

#include "roadway/styles/code_set_style_data.h"
#include "roadway/styles/roadway_style.h"

class RvcDbRoadwayStyleSet : public RvcRoadwayStyle {
public:
    RvcDbRoadwayStyleSet() : RvcRoadwayStyle(1435, 60120) {}

    const RvcRoadwayStyleSetData& styles() const {
        assertReadEnabled();
        return styles_;
    }
    /// For a change, open for write: whoever is drawn with the style hears of it.
    RvcRoadwayStyleSetData& editStyles();

    /// The attributes that set all styles or labels of one kind at once.
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;

    void initStyleDefaults() override;
    void collectStyleReferences(ReferenceCollector& references) const override;
    /// Codes whose style is missing or of another class get the default one.
    Crvx::ErrorStatus audit(CxDbAuditInfo& info) override;
    void fields(FieldList& file) override;

private:
    /// What a file left open.
    void completeStyles(uint16_t version);

    RvcRoadwayStyleSetData styles_;
};

/// "" when the style has no such code, or does not open.
std::string codeDescription(CxDbObjectId codeSetStyle, ElementKind kind, std::string_view code);
