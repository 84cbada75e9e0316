// Drawings that are attached to another one [external references].
//
// A drawing that is attached stays a file of its own, which is only read: the other drawing keeps its path and shows
// its model space wherever it has a block reference to it. The objects in there can be opened for read like all others.
//
// The file is read when somebody first asks for the content. One that is missing or damaged is no failure: the block is
// empty and says so. A drawing that is attached to itself, over others too, is empty at the place where it comes again.
//
// Who names a block reference hears of all changes behind it, see relations.h: of the place, of loading and unloading.
#pragma once

#include "platform/files/filename.h"
#include "platform/host/db/tables.h"

/// The block that stands for an attached drawing.
class AttachedDrawing : public CxDbBlockTableRecord {
public:
    explicit AttachedDrawing(RvcFilename path = {});
    ~AttachedDrawing() override;

    /// The path by which the drawing was attached, see findNamedFile.
    const RvcFilename& path() const { return path_; }

    CxDbObjectIdArray entities() const override;
    CxDbObjectIdArray drawOrder() const override;
    XrefStatus xrefStatus() const override;
    CxDbDatabase* xrefDatabase() const override;

    Crvx::ErrorStatus subErase(bool erasing) override;
    void fields(FieldList& file) override;

private:
    friend Crvx::ErrorStatus unloadDrawing(CxDbObjectId);
    friend Crvx::ErrorStatus reloadDrawing(CxDbObjectId);

    std::unique_ptr<CxDbDatabase> read() const;
    /// The model space of the attached drawing; not open while there is none.
    Opened<CxDbBlockTableRecord> content() const;
    /// Forgets what was read, because it is not valid any more.
    void forget();
    void setUnloaded(bool unloaded);

    RvcFilename path_;
    bool isUnloaded_ = false;
    mutable bool isRead_ = false; // or was found missing
    mutable std::unique_ptr<CxDbDatabase> drawing_;
};

/// Where a file is that a drawing names: as the path says, else the same path from the folder of the drawing, else
/// beside the drawing, else in its old place below a folder that has moved with both. Empty: nowhere.
RvcFilename findNamedFile(const CxDbDatabase& drawing, const RvcFilename& path);

/// Attaches a drawing and gives its block, named after the file. Block references have yet to show it.
CxDbObjectId attachDrawing(CxDbDatabase& drawing, const RvcFilename& path);
/// Unloads an attached drawing. The block stays, and is empty until the drawing is loaded again.
Crvx::ErrorStatus unloadDrawing(CxDbObjectId block);
/// Takes over what has changed in the file. Its objects have new ids and the old handles.
Crvx::ErrorStatus reloadDrawing(CxDbObjectId block);
/// Erases the block with all its references.
Crvx::ErrorStatus detachDrawing(CxDbObjectId block);

/// The blocks of the attached drawings that are loaded, in the order of attaching.
CxDbObjectIdArray attachedDrawings(CxDbDatabase& drawing);
