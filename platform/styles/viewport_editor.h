// What an editor with windows of its own keeps in a drawing.
#pragma once

#include "platform/styles/style.h"

/// How many windows an editor has, and what they show.
class RvcDbViewportConfig : public RvcDbStyle {};

/// An object that is being edited in windows of its own.
class RvcViewportEditorData : public RvcDbTreeNode {
public:
    explicit RvcViewportEditorData(CxDbObjectId edited = {}) : edited_(edited) {}

    CxDbObjectId editedObjectId() const {
        assertReadEnabled();
        return edited_;
    }
    /// Lets the editor work on another object from now on, or on none.
    void setEditedObjectId(CxDbObjectId edited) {
        if (edited == editedObjectId()) return;
        assertWriteEnabled();
        edited_ = edited;
    }
    /// Empties the data when the editor has closed.
    virtual void reset() { setEditedObjectId({}); }

    void fields(FieldList& file) override {
        RvcDbTreeNode::fields(file);
        file.softPointer(edited_);
    }

private:
    CxDbObjectId edited_;
};
