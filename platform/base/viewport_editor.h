// What the editor of cross-sections keeps in a drawing.
#pragma once

#include "platform/base/style.h"

/// How many windows an editor has, and what they show.
class RvcDbViewportConfig : public RvcDbStyle {
public:
    virtual int viewportCount() const { return 4; }
};

/// An object that is being edited in windows of its own.
class RvcViewportEditorData : public RvcDbTreeNode {
public:
    explicit RvcViewportEditorData(CxDbObjectId edited = {}) : edited_(edited) {}

    CxDbObjectId editedObjectId() const {
        assertReadEnabled();
        return edited_;
    }
    /// The editor has closed.
    virtual void reset() {}

    void fields(FieldList& file) override {
        RvcDbTreeNode::fields(file);
        file.softPointer(edited_);
    }

private:
    CxDbObjectId edited_;
};
