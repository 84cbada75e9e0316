#include "platform/styles/tree_node.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/common/text.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"

#include <algorithm>

static bool sameName(NameHandle a, NameHandle b) {
    return a == b || (!(isFixedName(a) && isFixedName(b)) && sameText(nameText(a), nameText(b)));
}

bool RvcDbTreeNode::setNodeName(NameHandle name) {
    if (name == name_) return true;
    if (const auto parent = open<RvcDbTreeNode>(ownerId(), Access::read)) {
        const CxDbObjectId named = parent->child(name);
        if (name == 0 || (!named.isNull() && named != objectId())) return false;
    }
    assertWriteEnabled();
    name_ = name;
    return true;
}

CxDbObjectIdArray RvcDbTreeNode::children() const { return livingOf(ownedObjects()); }

CxDbObjectId RvcDbTreeNode::child(NameHandle name) const {
    if (name == 0) return {};
    for (const CxDbObjectId id : children())
        if (const auto node = open<RvcDbTreeNode>(id, Access::read); node && sameName(node->nodeName(), name))
            return id;
    return {};
}

CxDbObjectId RvcDbTreeNode::add(std::unique_ptr<RvcDbTreeNode> node) { return insert(std::move(node), true); }

CxDbObjectId RvcDbTreeNode::insert(std::unique_ptr<RvcDbTreeNode> node, bool isNew) {
    if (!node || node->nodeName() == 0 || !child(node->nodeName()).isNull() || !database()) return {};
    const auto opened = database()->add(std::move(node), objectId());
    if (!opened) return {};
    if (isNew) opened->added(*this);
    return opened->objectId();
}

Crvx::ErrorStatus RvcDbTreeNode::setDefaultChild(CxDbObjectId id) {
    if (!id.isAlive() || !std::ranges::count(ownedObjects(), id)) return Crvx::eInvalidInput;
    if (id != defaultChild_) {
        assertWriteEnabled();
        defaultChild_ = id;
    }
    return Crvx::eOk;
}

bool RvcDbTreeNode::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    if (attribute.id() == attr::name) return attribute.set(name_) == Crvx::eOk;
    return RvcAttributeBin::getAttribute(attribute, context);
}

bool RvcDbTreeNode::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context) {
    if (attribute.id() == attr::name) {
        return setNodeName(attribute.get<NameHandle>().value_or(0));
    }
    if (const RvcAttribute* own = attributes().find(attribute.id()); own && *own == attribute) return true;
    assertWriteEnabled();
    return RvcAttributeBin::setAttribute(attribute, context);
}

void RvcDbTreeNode::listAttributeIds(std::vector<uint32_t>& ids) const {
    ids.insert(ids.end(), {attr::name, attr::description});
}

CxDbObjectId RvcDbTreeNode::counterpartOf(const CxDbObject& source) {
    const auto* node = dynamic_cast<const RvcDbTreeNode*>(&source);
    if (!node) return {};
    if (const CxDbObjectId existing = child(node->nodeName()); !existing.isNull()) return existing;
    auto container = node->emptyOne();
    return container ? insert(std::unique_ptr<RvcDbTreeNode>(static_cast<RvcDbTreeNode*>(container.release())), false)
                     : CxDbObjectId();
}

std::unique_ptr<CxDbObject> RvcDbTreeNode::emptyOne() const {
    return isA() == desc<RvcDbTreeNode>() ? std::make_unique<RvcDbTreeNode>() : nullptr;
}

void RvcDbTreeNode::fields(FieldList& file) {
    CxDbObject::fields(file);
    fileName(file, name_);
    file.softPointer(defaultChild_);
    attributes().fields(file);
}

CxDbObjectId treeRoot(CxDbDatabase* database, bool create) {
    constexpr std::string_view key = "RVC_STYLE_TREE";
    if (!database) database = CxDbDatabase::working();
    if (!database) return {};
    const auto objects = open<ObjectDictionary>(database->namedObjects(), Access::read);
    if (!objects) return {};
    const CxDbObjectId root = objects->find(key);
    if (!root.isNull() || !create) return root;
    const WriteAccess access(*objects);
    const auto made = objects->set(key, std::make_unique<RvcDbTreeNode>());
    return made ? made->objectId() : CxDbObjectId();
}
