// The tree in which a drawing keeps its styles.
#pragma once

#include "platform/base/attribute.h"
#include "platform/host/db/object.h"

#include <memory>

/// A node owns its children, and no two of them have the same name. Whoever changes a node has it open for write.
class RvcDbTreeNode : public CxDbObject, public RvcAttributeBin {
public:
    NameHandle nodeName() const { return name_; }
    void setNodeName(NameHandle name);

    /// Null when absent. Letter case does not count; two fixed names are equal only when they are the same number.
    CxDbObjectId child(NameHandle name) const;
    /// Living ones, in the order of adding.
    CxDbObjectIdArray children() const;
    /// Null, and the node is gone, when it has no name or the name is taken. A new style among styles gets its standard
    /// content.
    CxDbObjectId add(std::unique_ptr<RvcDbTreeNode> node);

    /// The one that is taken when nobody says which; null when it is gone.
    CxDbObjectId defaultChild() const { return defaultChild_.isAlive() ? defaultChild_ : CxDbObjectId(); }
    /// 3 and unchanged: no child of this node.
    Crvx::ErrorStatus setDefaultChild(CxDbObjectId id);

    /// Answers the node's name as attr::name.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    CxDbDatabase* attributeDatabase() const override { return database(); }

    CxDbObjectId counterpartOf(const CxDbObject& source) override;
    /// The root begins empty.
    std::unique_ptr<CxDbObject> emptyOne() const override;
    void fields(FieldList& file) override;

protected:
    /// After `add` has put the node below this one.
    virtual void added(RvcDbTreeNode& /*parent*/) {}
    CxDbObjectId insert(std::unique_ptr<RvcDbTreeNode> node, bool isNew);

private:
    NameHandle name_ = 0;
    CxDbObjectId defaultChild_;
};

/// Styles and the data of the section editor hang below it. Null: there is none and `create` is false. Without a
/// drawing: of the working one.
CxDbObjectId treeRoot(CxDbDatabase* database, bool create);
