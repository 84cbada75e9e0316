// The runtime classes of styles, there before any module is loaded.
#include "platform/framework/relations.h"
#include "platform/styles/display.h"
#include "platform/styles/marker_style.h"
#include "platform/styles/style.h"
#include "platform/styles/viewport_editor.h"

#include <string_view>

namespace {

// Registers T under its type key, with make<T> to create its objects. The class is returned so
// that the caller can attach extensions to it.
template <class T> CxRxClass* add(std::string_view parent, std::string_view dxfName) {
    return registerClass({.name = typeKey<T>(), .parent = parent, .dxfName = dxfName, .create = make<T>});
}

/// Marks a style as changed when one has changed that it is drawn with: so its objects are drawn anew.
class StyleRelations : public TesObjRelGraphNotificationProtocol {
public:
    void notify(CxDbObject* target, const RelatedChange&) override { target->setModified(); }
    // The cast is unchecked and relies on this object being attached to the class of RvcDbStyle,
    // so that the target is a style. What the style collects here are the objects whose changes
    // matter to it.
    void collectDependencies(const CxDbObject* target, ReferenceCollector& references) override {
        static_cast<const RvcDbStyle*>(target)->collectStyleReferences(references);
    }
};

// The constant exists so that its initializer registers the classes when the program or library is
// loaded. Parents among these classes come before their children; keep that order when adding one.
[[maybe_unused]] const bool registered = [] {
    add<RvcDbTreeNode>("CxDbObject", "RVC_TREE_NODE");
    add<RvcDbStyle>("RvcDbTreeNode", "RVC_STYLE")
        ->addX(descriptorNamed(typeKey<TesObjRelGraphNotificationProtocol>()), std::make_unique<StyleRelations>());
    add<RvcDbMarkerStyle>("RvcDbStyle", "RVC_MARKER_STYLE");
    add<RvcDbFeatureLineStyle>("RvcDbStyle", "RVC_FEATURE_LINE_STYLE");
    add<RvcDbSurfaceStyle>("RvcDbStyle", "RVC_SURFACE_STYLE");
    add<RvcDbAlignmentStyle>("RvcDbStyle", "RVC_ALIGNMENT_STYLE");
    add<RvcDbProfileStyle>("RvcDbStyle", "RVC_PROFILE_STYLE");
    add<RvcDbAlignmentLabelSet>("RvcDbStyle", "RVC_ALIGNMENT_LABEL_SET");
    add<RvcDbProfileLabelSet>("RvcDbStyle", "RVC_PROFILE_LABEL_SET");
    add<RvcDbTableStyle>("RvcDbStyle", "RVC_TABLE_STYLE");
    add<RvcDbViewportConfig>("RvcDbStyle", "RVC_VIEWPORT_CONFIG");
    // These two are given a name and a parent but no function that creates them.
    registerClass({"RvcViewportEditorData", "RvcDbTreeNode"});
    registerClass({"RvcDbDispRep", "TesDbDispRep"});
    return true;
}();

} // namespace
