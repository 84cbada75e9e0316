// The runtime classes of the base library, there before any module is loaded.
#include "platform/entities/references.h"
#include "platform/framework/relations.h"
#include "platform/labels/label_style.h"
#include "platform/settings/settings.h"
#include "platform/styles/marker_style.h"
#include "platform/styles/style.h"

#include <string_view>

namespace {

template <class T> CxRxClass* add(std::string_view parent, std::string_view dxfName) {
    return registerClass({.name = typeKey<T>(), .parent = parent, .dxfName = dxfName, .create = make<T>});
}

/// Marks a style as changed when one has changed that it is drawn with: so its objects are drawn anew.
class StyleRelations : public TesObjRelGraphNotificationProtocol {
public:
    void notify(CxDbObject* target, const RelatedChange&) override { target->setModified(); }
    void collectDependencies(const CxDbObject* target, ReferenceCollector& references) override {
        static_cast<const RvcDbStyle*>(target)->collectStyleReferences(references);
    }
};

[[maybe_unused]] const bool registered = [] {
    add<RvcDbSettings>("CxDbObject", "RVC_SETTINGS");
    add<RvcDbTreeNode>("CxDbObject", "RVC_TREE_NODE");
    add<SourceLink>("CxDbObject", "RVC_SOURCE_LINK");
    add<RvcDbStyle>("RvcDbTreeNode", "RVC_STYLE")
        ->addX(descriptorNamed(typeKey<TesObjRelGraphNotificationProtocol>()), std::make_unique<StyleRelations>());
    add<RvcDbMarkerStyle>("RvcDbStyle", "RVC_MARKER_STYLE");
    add<RvcDbLabelStyle>("RvcDbStyle", "RVC_LABEL_STYLE");
    add<RvcDbFeatureLineStyle>("RvcDbStyle", "RVC_FEATURE_LINE_STYLE");
    add<RvcDbSurfaceStyle>("RvcDbStyle", "RVC_SURFACE_STYLE");
    add<RvcDbAlignmentStyle>("RvcDbStyle", "RVC_ALIGNMENT_STYLE");
    add<RvcDbProfileStyle>("RvcDbStyle", "RVC_PROFILE_STYLE");
    add<RvcDbAlignmentLabelSet>("RvcDbStyle", "RVC_ALIGNMENT_LABEL_SET");
    add<RvcDbProfileLabelSet>("RvcDbStyle", "RVC_PROFILE_LABEL_SET");
    add<RvcDbTableStyle>("RvcDbStyle", "RVC_TABLE_STYLE");
    return true;
}();

} // namespace
