// Objects that stand for one of another drawing.
//
// Such a reference shows what its source was when it last took that over; it never follows inputs of its own. It keeps
// its id, name, style and layer, and notes the file of the source, its handle and a signature of its content. What the
// source holds comes along and follows in the same way; `ReferenceKind` says what that is.
//
// Its lengths are in the unit of its own drawing. A corridor cannot be converted: it only stands for one of a drawing
// with the same unit.
//
// The other drawing is only read, and as its file has it. Drawings can also be attached as a whole, see
// platform/host/db/attached_drawing.h.
#pragma once

#include "platform/files/filename.h"
#include "platform/host/db/object.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

enum class SourceState { none, current, changed, missing }; // none: an ordinary object

SourceState sourceState(const CxDbObject& object);
bool isReference(const CxDbObject& object);
/// Takes over what has changed in the source. The object is open for write; false when nothing changed, or when it
/// cannot be converted into the unit of its drawing, which a message says.
bool refreshFromSource(CxDbObject& object);
/// Says that somebody has edited an object. A reference is not as its source any more, and takes that over when it is
/// refreshed.
void noteEdit(CxDbObject& object);
/// Makes an object of a drawing, open for write, stand for one of the same class from now on. References of that
/// drawing that name the source find it here from now on. False and unchanged: the source lies in the same drawing, was
/// never saved, or cannot be converted into the unit of this one, which a message says.
bool standFor(CxDbObject& object, CxDbObjectId source);

/// The object in the drawing that stands for this one, or that this one stands for; null: none.
CxDbObjectId counterpart(CxDbObjectId object, CxDbDatabase& drawing);

/// A drawing as its file is now, for reading; it is read again when the file has changed. Who keeps the answer keeps
/// the drawing with all its ids, whoever saves the file meanwhile. Null: it cannot be read.
std::shared_ptr<CxDbDatabase> sourceDrawing(const RvcFilename& file);

/// What modules say about references to objects of one class. The numbers are those of the product.
struct ReferenceKind {
    static constexpr int corridor = 8;

    const CxRxClass* type = nullptr;
    /// What a source is built along: it comes into the model space of the other drawing.
    std::function<CxDbObjectIdArray(CxDbObjectId source)> dependencies;
    /// Whether an object that the source holds comes along too, unseen there. All other entities stay behind.
    std::function<bool(const CxDbObject& held)> isPart;
    /// Gives a reference the content of its source, and leaves what is its own. Unset: it takes over all but its name
    /// and its style.
    std::function<Crvx::ErrorStatus(CxDbObject& reference, const CxDbObject& source)> takeOver;
    /// Makes the reference that the creation context of the module asks for.
    std::function<bool()> create;
    /// Brings a reference up to date, with all that is made from it. False: nothing has changed.
    std::function<bool(CxDbObjectId reference)> synchronize;
};
void registerReferenceKind(int kind, ReferenceKind answers);
void withdrawReferenceKind(int kind);
/// What was registered for a kind; null: nobody has registered it.
const ReferenceKind* referenceKind(int kind);

/// What others fill before they ask for a new object that stands for one of another drawing.
struct ReferenceCreationContext {
    bool isActive = false;
    CxDbObjectId object;
    std::string name; // of the new one

    bool isValid() const { return isActive && object.isAlive(); }
};

struct RelatedDrawing {
    CxDbDatabase* drawing;
    CxDbObjectId block; // by which it is attached; null: the drawing itself
};
/// Gives the drawing itself, then the drawings that are attached to it.
std::vector<RelatedDrawing> relatedDrawings(CxDbDatabase& drawing);

/// Says for which object its owner stands.
class SourceLink : public CxDbObject {
public:
    RvcFilename file;
    std::string fingerprint; // of the drawing that the file holds
    uint64_t handle = 0, signature = 0;

    void fields(FieldList& file) override;
};
