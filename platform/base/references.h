// Objects that stand for one of another drawing.
//
// Such an object follows its source and never its own inputs. At present no drawing holds any: every object is an
// ordinary one. Drawings can be attached to others all the same, see platform/host/db/attached_drawing.h.
#pragma once

#include "platform/host/db/object_id.h"

#include <cstdint>
#include <string>
#include <vector>

enum class SourceState { none, current, changed, missing }; // none: an ordinary object

SourceState sourceState(const CxDbObject& object);
bool isReference(const CxDbObject& object);
/// Takes over what has changed in the source. The object is open for write; false when nothing changed.
bool refreshFromSource(CxDbObject& object);

/// The object in the drawing that stands for this one, or that this one stands for; null: none.
CxDbObjectId counterpart(CxDbObjectId object, CxDbDatabase& drawing);
/// What those who stand for the object compare with, to tell whether it has changed.
void noteSignature(CxDbObject& object, uint64_t signature);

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
/// The drawing itself, then those that are attached to it.
std::vector<RelatedDrawing> relatedDrawings(CxDbDatabase& drawing);
