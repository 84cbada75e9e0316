/*
 * Goes from the tree's root to the editor's data, with read access only; where a step finds
 * nothing, the result is null.
 */
#include "roadway/common/edited_corridor.h"

#include "platform/styles/viewport_editor.h"

CxDbObjectId editedCorridor(CxDbDatabase* drawing) {
    const auto root = open<RvcDbTreeNode>(treeRoot(drawing, false), Access::read);
    const CxDbObjectId data = root ? root->child(sectionEditorName) : CxDbObjectId();
    const auto editor = open<RvcViewportEditorData>(data, Access::read);
    return editor ? editor->editedObjectId() : CxDbObjectId();
}
