// The tree in which a drawing keeps its styles.
#pragma once

#include "platform/attributes/attribute.h"
#include "platform/host/db/object.h"

#include <memory>

/// A node owns its children, and no two of them have the same name. Whoever changes a node has it open for write.
class RvcDbTreeNode : public CxDbObject, public RvcAttributeBin {
public:
    NameHandle nodeName() const { return name_; }
    /// Renames the node. False and unchanged: it would have no name, or that of another child of its parent.
    bool setNodeName(NameHandle name);

    /// The child of this name; null when absent. Letter case does not count; fixed names are equal only as numbers.
    CxDbObjectId child(NameHandle name) const;
    /// The living children, in the order of adding.
    CxDbObjectIdArray children() const;
    /// Adds a child. Null, and the node is gone, when it has no name or the name is taken. A new style among styles
    /// gets its standard content.
    CxDbObjectId add(std::unique_ptr<RvcDbTreeNode> node);

    /// The child that is taken when nobody says which; null when it is gone.
    CxDbObjectId defaultChild() const { return defaultChild_.isAlive() ? defaultChild_ : CxDbObjectId(); }
    /// Chooses the default child. eInvalidInput and unchanged: it is no child of this node.
    Crvx::ErrorStatus setDefaultChild(CxDbObjectId id);

    /// Answers the node's name as attr::name.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    CxDbDatabase* attributeDatabase() const override { return database(); }

    CxDbObjectId counterpartOf(const CxDbObject& source) override;
    /// An empty root in place of a root; null for all other nodes.
    std::unique_ptr<CxDbObject> emptyOne() const override;
    void fields(FieldList& file) override;

protected:
    /// Is called when `add` has put the node below its parent.
    virtual void added(RvcDbTreeNode& /*parent*/) {}
    CxDbObjectId insert(std::unique_ptr<RvcDbTreeNode> node, bool isNew);

private:
    NameHandle name_ = 0;
    CxDbObjectId defaultChild_;
};

/// The root of the drawing's tree: styles and the data of the section editor hang below it. Null: there is none and
/// `create` is false. Without a drawing: of the working one.
CxDbObjectId treeRoot(CxDbDatabase* database, bool create);
