// What drawing files are made of; `CxDbDatabase::read` and `save` use it.
//
// A file is a signature, the format number, fingerprint and next free handle of the drawing; its classes by name; its
// objects in handle order, each with class, owner, the references that it holds, and its content; and a checksum of all
// that. In the content an id is its place among the references, so the objects of unknown classes can be kept, and
// their references translated, without knowing what the content means.
#pragma once

#include "platform/files/filename.h"
#include "platform/host/db/object_keeper.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// Reads the file of a drawing. Of another file it gives the beginning, which is no drawing; none: it cannot be read.
std::optional<std::string> readDrawingFile(const RvcFilename& file);
/// The checksum that stands at the end of a drawing's content. It tells whether a file is still the one that was read.
uint32_t checksumAtEnd(std::string_view bytes);
/// The checksum at the end of a file; none: there is no such file.
std::optional<uint32_t> checksumOfFile(const RvcFilename& file);

/// Writes all living objects. The first one that cannot be filed ends it with its status; eUnsavable: an object
/// would have no owner in the file, so that nobody could read it again.
Crvx::ErrorStatus writeDrawing(std::string& bytes, const Guid& fingerprint, uint64_t nextHandle,
                               const ObjectTable& objects);

/// Packs the bytes of a drawing for the disk: many of them repeat each other, from section to section.
std::string packedDrawing(std::string_view bytes);
/// Takes packed bytes apart; others, of files from before they were packed, stay. False: they are damaged.
bool unpackDrawing(std::string& bytes);

/// Puts the objects of a file into an empty drawing. First all get their places, so that ids answer class and owner;
/// then they are read in handle order, except those that another one opens while it is read: they come at once.
class DrawingReader {
public:
    DrawingReader(CxDbDatabase& drawing, std::string bytes) : drawing_(drawing), bytes_(std::move(bytes)) {}

    /// Tests signature, format and checksum and reads the head. The drawing is not touched.
    Crvx::ErrorStatus readHead();
    const Guid& fingerprint() const { return fingerprint_; }
    uint64_t nextHandle() const { return nextHandle_; }

    Crvx::ErrorStatus readObjects();
    /// Reads one object at once. eBeingRead: it has named itself through others, or there are too many of these.
    Crvx::ErrorStatus readNow(CxDbObject& object);

private:
    struct FiledClass {
        std::string name;
        uint32_t proxyFlags = 0;
        CxRxClass* type = nullptr; // of objects that can be read; null when nobody registered it
        void fields(FieldList& file);
    };
    struct FiledObject {
        uint64_t handle = 0;
        uint32_t type = 0;
        uint64_t owner = 0;
        std::string_view references, content;
    };

    Crvx::ErrorStatus place(const FiledObject& filed);
    CxRxClass* classFor(const FiledObject& filed) const;
    std::vector<ObjectReference> referencesOf(const FiledObject& filed) const;

    CxDbDatabase& drawing_;
    std::string bytes_;
    Guid fingerprint_;
    uint64_t nextHandle_ = 0;
    std::vector<FiledClass> classes_;
    std::vector<FiledObject> objects_;
    Crvx::ErrorStatus failure_ = Crvx::eOk;
    int beingRead_ = 0;
};
