// A drawing.
#pragma once

#include "platform/geometry/extents.h"
#include "platform/host/db/field_list.h"
#include "platform/host/db/object.h"
#include "platform/host/db/object_table.h"
#include "platform/host/db/undo.h"

#include <memory>
#include <string>
#include <typeindex>
#include <unordered_map>
#include <vector>

class DrawingReader;
class DrawingSettings;

/// A drawing. It owns its objects; everyone else holds ids. Several may be open at once, one of them is the working
/// one. It goes when none of its objects is open.
///
/// A new one is a standard drawing: layer "0"; linetypes "ByBlock", "ByLayer", "Continuous" and "DASHED"; text style
/// "Standard"; a material, a viewport and the block "*Model_Space". In one that was read, any of the others may be
/// missing. Its tables, its spaces and its current material cannot be erased.
class CxDbDatabase {
public:
    CxDbDatabase();
    ~CxDbDatabase();
    CxDbDatabase(const CxDbDatabase&) = delete;
    CxDbDatabase& operator=(const CxDbDatabase&) = delete;

    /// The drawing that is meant where none is given; may be null. `WorkingDatabase` sets it.
    static CxDbDatabase* working();

    /// Reads a file in place of all that was there, whose ids are no longer valid. The drawing takes the file's name.
    /// On failure it stays as it was: eCannotRead, eDamaged, or eUnreadableVersion for a file of a later version.
    Crvx::ErrorStatus read(const std::string& path);
    /// Reads the content of a file in place of all that was there; the drawing has no name afterwards.
    Crvx::ErrorStatus readBytes(std::string bytes);
    /// Reads a drawing that only shows what is in its file: nobody can change it, and neither reactors nor modules hear
    /// of it. The holder is the drawing that shows it, over others too; null: it is read for itself. Gives null when
    /// the file cannot be read.
    static std::unique_ptr<CxDbDatabase> readAttached(const std::string& path, CxDbDatabase* holder);
    /// Appends the drawing to the bytes, as the content of a file.
    Crvx::ErrorStatus writeBytes(std::string& bytes) const;
    /// Saves the drawing, under its own name when no path is given. The file is written aside and renamed: a failure
    /// leaves the old one whole. eUnsavable: nobody could read the file again, because an object has lost its owner.
    /// eChangedByOthers: no path is given, and the file is not the one that was read or saved here last. Who gives a
    /// path means that file, whatever it is.
    Crvx::ErrorStatus save(const std::string& path = {});
    /// The path from its root, otherwise as given: the current folder may change. Empty before the first save.
    const std::string& fileName() const { return fileName_; }
    /// The GUID that was made with the drawing and is kept by save and load.
    const Guid& fingerprint() const { return fingerprint_; }
    std::string getFingerprintGuid() const { return fingerprint_.text(); }

    /// Makes the object part of the drawing, open for write. An entity without owner goes to model space, another
    /// object stands by itself. On failure the result has the status and the object is gone.
    template <class T> Opened<T> add(std::unique_ptr<T> object, CxDbObjectId owner = {}) {
        return {addObject(std::move(object), owner), Access::write};
    }
    /// Puts an object in the place of one that nobody has open: it gets its id, its owner and all that it owns. For old
    /// drawings, which may hold an object under another class; not undone.
    void replace(CxDbObjectId id, std::unique_ptr<CxDbObject> object);
    /// The id of the object with this handle. Null when unknown; never makes one.
    CxDbObjectId getCxDbObjectId(CxDbHandle handle) const;

    CxDbObjectId modelSpace() const;
    CxDbObjectId currentSpace() const;
    bool isModelSpaceCurrent() const;
    void setModelSpaceCurrent(bool current);
    /// Whether lines are drawn as wide as their lineweight says.
    bool showsLineweights() const;
    void setShowsLineweights(bool shown);
    /// The drawing that shows this one, over others too, see attached_drawing.h; this one if none does.
    CxDbDatabase& outermost() { return holder_ ? *holder_ : *this; }
    bool isExternalReference() const { return isExternalReference_; }
    /// The extents of what lies in model space; of an empty drawing the origin.
    CxDbExtents extents() const;

    /// The drawing's dictionaries; all but the first are tables of records.
    CxDbObjectId namedObjects() const, layers() const, linetypes() const, textStyles() const, materials() const,
        blocks() const, viewports() const;
    CxDbObjectId currentLayer() const, currentTextStyle() const, currentMaterial() const;
    /// The object that holds what is current in the drawing; open it to change that.
    CxDbObjectId settings() const;

    UndoStack& undo() { return undo_; }

    /// What others keep for the drawing, null at first; it goes with the content. Call `drawingData` of
    /// platform/framework/drawing_data.h.
    std::shared_ptr<void>& dataOf(std::type_index type) { return data_[type]; }

private:
    friend class ObjectKeeper;
    friend VersionReport& versionReport(CxDbDatabase&);

    OpenedObject addObject(std::unique_ptr<CxDbObject> object, CxDbObjectId owner);
    const DrawingSettings& root() const;
    void makeStandard();
    /// Empties the drawing. No ids from before are valid afterwards.
    void clear();
    void announceClosing();
    Crvx::ErrorStatus replaceBy(std::string bytes, const std::string& name);
    Crvx::ErrorStatus fillFrom(DrawingReader& reader);
    bool hasTables() const;
    /// Whether the object must stay: the settings, the tables and the spaces are never erased.
    bool needs(const CxDbObject& object) const;

    uint32_t number_;
    uint64_t nextHandle_ = 1;
    ObjectTable objects_;
    std::unordered_map<const CxRxClass*, CxDbObjectIdArray> classes_; // exact class, in handle order
    UndoStack undo_{*this};
    std::string fileName_;
    uint32_t fileChecksum_ = 0; // of the file that was read or saved here last
    Guid fingerprint_ = Guid::create();
    VersionReport versions_;
    std::unordered_map<std::type_index, std::shared_ptr<void>> data_;
    CxDbDatabase* holder_ = nullptr;
    bool isExternalReference_ = false;
    int idsInFlux_ = 0;
    DrawingReader* reader_ = nullptr; // while a file is read
};

/// Makes a drawing the working one for one scope.
class WorkingDatabase {
public:
    explicit WorkingDatabase(CxDbDatabase* drawing);
    ~WorkingDatabase();
    WorkingDatabase(const WorkingDatabase&) = delete;
    WorkingDatabase& operator=(const WorkingDatabase&) = delete;

private:
    CxDbDatabase* old_;
};

/// The living objects of a class and the classes derived from it, by handle: people see this order. Without a drawing:
/// of the working one.
CxDbObjectIdArray objectsOf(const CxRxClass* type, CxDbDatabase* drawing = nullptr);
/// The objects of a class, erased ones too, sorted only within each exact class. Looks at none of them.
CxDbObjectIdArray everyObjectOf(const CxRxClass* type, CxDbDatabase* drawing = nullptr);
template <class T> CxDbObjectIdArray objectsOf(CxDbDatabase* drawing = nullptr) {
    return objectsOf(desc<T>(), drawing);
}
