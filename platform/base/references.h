// Objects that stand for one of another drawing.
//
// Such an object follows its source and never its own inputs. At present no drawing holds any: every object is an
// ordinary one.
#pragma once

class CxDbObject;

enum class SourceState { none, current, changed, missing }; // none: an ordinary object

SourceState sourceState(const CxDbObject& object);
bool isReference(const CxDbObject& object);
/// Takes over what has changed in the source. The object is open for write; false when nothing changed.
bool refreshFromSource(CxDbObject& object);
