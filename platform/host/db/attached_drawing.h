// Drawings that are attached to another one [external references].
//
// A drawing that is attached stays a file of its own, which is only read: the other drawing keeps its path and shows
// its model space wherever it has a block reference to it. The objects in there can be opened for read like all others.
//
// The file is read when somebody first asks for the content, and once for all blocks that show it as it was then, also
// in other attached drawings. One that is missing or damaged is no failure: the block is empty and says so. A drawing
// that is attached to itself, over others too, is not shown again inside itself.
//
// Who names a block reference hears of all changes behind it, see relations.h: of the place, of loading and unloading.
#pragma once

#include "platform/files/filename.h"
#include "platform/host/db/tables.h"

#include <functional>
#include <optional>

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

    /// The model space of the attached drawing; not open while there is none.
    Opened<CxDbBlockTableRecord> content() const;
    /// The file as it is found now; empty: it is missing, or the drawing that would show it.
    RvcFilename find() const;
    /// Closes the files that no block shows any more.
    static void closeUnshown(CxDbDatabase& drawing);
    void setUnloaded(bool unloaded);

    RvcFilename path_;
    bool isUnloaded_ = false;
    mutable std::optional<std::pair<std::filesystem::path, uint64_t>> shown_; // file and time; none: nobody has asked
};

/// Where a file is that a drawing names: as the path says, else the same path from the folder of the drawing, else
/// beside the drawing, else in its old place below a folder that has moved with both. Empty: nowhere. A file that is not
/// where the path says may be another one of the same name: `isMeant` can refuse it.
RvcFilename findNamedFile(const CxDbDatabase& drawing, const RvcFilename& path,
                          const std::function<bool(const RvcFilename&)>& isMeant = {});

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
