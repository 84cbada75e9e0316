// Styles: how the objects of one kind are drawn.
//
// All styles of one class are children of a collection, which is itself a style of that class below the root of the
// drawing's tree. `StyleClass` and its functions serve every class of styles.
#pragma once

#include "platform/framework/display_style.h"
#include "platform/styles/tree_node.h"

#include <compare>
#include <map>
#include <string>
#include <string_view>

class ReferenceAudit;
class ReferenceCollector;

/// How an area is filled; the lines have the traits of a display component.
struct HatchStyle {
    static constexpr int32_t solid = 3; // all others are parallel lines
    int32_t pattern = solid;
    std::string name;
    double angle = 0, scale = 1, spacing = 1;
    bool crossed = false;
    CxGePoint2d origin;

    bool operator==(const HatchStyle&) const = default;
    void fields(FieldList& file);
};

/// The kinds of pictures for which a style has components.
namespace StyleView {
constexpr int plan = 0, model = 1, profile = 2, section = 3;
} // namespace StyleView

/// A name, a description, attributes, and for each (component, view) how it is displayed. A component that is missing
/// or invisible draws nothing.
class RvcDbStyle : public RvcDbTreeNode {
public:
    const std::string& name() const { return nameText(nodeName()); }
    void setName(std::string_view name);
    std::string description() const;
    void setDescription(std::string_view description);

    /// How a component is displayed; null: there is none. Have the style open for write before you change one.
    DisplayStyle* displayComponent(int component, int view);
    const DisplayStyle* displayComponent(int component, int view) const;
    HatchStyle* hatchComponent(int component, int view);
    const HatchStyle* hatchComponent(int component, int view) const;
    /// Gives the display of a component, and makes one by layer and on layer "0" where it is missing.
    DisplayStyle& addDisplayComponent(int component, int view);
    HatchStyle& addHatchComponent(int component, int view);
    void setChanged() { setModified(); }

    /// Makes a copy of this name beside this style; null when the name is taken.
    CxDbObjectId copyAs(std::string_view name);
    /// Copies name, description, components and attributes.
    void copyCommonTo(RvcDbStyle& other) const;

    /// An empty collection in place of a collection; null for a style, which is copied whole.
    std::unique_ptr<CxDbObject> emptyOne() const override;
    void fields(FieldList& file) override;
    /// Lets `auditAttribute` look at each attribute.
    Crvx::ErrorStatus audit(CxDbAuditInfo& info) override;

    // What derived styles add. The first four fill a new style, in this order.
    virtual void createDisplayComponents() {}
    virtual void setStandardComponentProperties() {}
    virtual void createHatchComponents() {}
    virtual void setStandardHatchProperties() {}
    virtual void initStyleDefaults();
    /// Gives a copy its own copies of what its source owns.
    virtual void duplicateComponents() {}
    /// What people call a component where a dialog of another module lists them.
    virtual std::string displayComponentName(int /*component*/) const { return {}; }
    virtual std::string hatchComponentName(int /*component*/) const { return {}; }
    /// Collects what the style is drawn with: here the styles among its attributes and components.
    virtual void collectStyleReferences(ReferenceCollector& references) const;
    virtual void auditAttribute(const RvcAttribute& /*attribute*/, ReferenceAudit& /*audit*/) {}

protected:
    void added(RvcDbTreeNode& parent) override;

private:
    struct Place {
        int32_t component, view;
        auto operator<=>(const Place&) const = default;
        void fields(FieldList& file);
    };
    std::map<Place, DisplayStyle> displays_;
    std::map<Place, HatchStyle> hatches_;
};

/// The fixed name that the default style of every collection has.
constexpr NameHandle standardStyleName = 30;

/// A class of styles and the collection that holds them.
struct StyleClass {
    std::string_view className;
    NameHandle collection; // fixed name
};

// The functions below take the working drawing when they get none. They answer null, or nothing, when there is no
// collection and it is not made. All may be called while another object is being read.
CxDbObjectId styleCollection(const StyleClass& styles, CxDbDatabase* database, bool create);
/// The collection's default child, else the one with the standard name. A second call gives the same.
CxDbObjectId defaultStyle(const StyleClass& styles, CxDbDatabase* database, bool create);
/// The default style of one class, made where there is none: settings begin with this function.
template <const StyleClass& styles> CxDbObjectId defaultStyle(CxDbDatabase* database) {
    return defaultStyle(styles, database, true);
}
CxDbObjectId findStyle(const StyleClass& styles, std::string_view name, CxDbDatabase* database, bool create = false);
CxDbObjectIdArray styleIds(const StyleClass& styles, CxDbDatabase* database);

class RvcDbFeatureLineStyle : public RvcDbStyle {
public:
    void createDisplayComponents() override;
};
class RvcDbSurfaceStyle : public RvcDbStyle {};
class RvcDbAlignmentStyle : public RvcDbStyle {};
/// The style of profiles in profile views.
class RvcDbProfileStyle : public RvcDbStyle {
public:
    void createDisplayComponents() override;
};
/// The style of surfaces in section views.
class RvcDbSectionStyle : public RvcDbStyle {
public:
    void createDisplayComponents() override;
};
class RvcDbAlignmentLabelSet : public RvcDbStyle {};
class RvcDbProfileLabelSet : public RvcDbStyle {};
class RvcDbTableStyle : public RvcDbStyle {};

namespace styles {
extern const StyleClass marker, featureLine, surface, alignment, profile, section, alignmentLabelSet, profileLabelSet,
    slopePattern, table3777, table3778;
/// The class of the styles for one kind of label, with a collection of its own.
StyleClass label(uint32_t labelKind);
/// The kind of label that the collection with this name is for; none: it is not for labels.
std::optional<uint32_t> labelKindOf(NameHandle collection);
} // namespace styles
