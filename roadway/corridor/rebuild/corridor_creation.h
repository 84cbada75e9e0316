// Making a corridor with the defaults of its drawing.
#pragma once

#include "platform/base/references.h"

#include <memory>
#include <string>

class CxDbDatabase;
class RvcDbCorridor;

/// The one for corridors; other modules fill it.
ReferenceCreationContext& corridorCreationContext();

/// What a new corridor is to be. Its baselines and regions come later.
struct RvcCorridorCreationRecord {
    const ReferenceCreationContext* context = nullptr; // the corridor that it is to stand for
    std::string name, description, layer;
    CxDbDatabase* database = nullptr;
    CxDbObjectId styleId;

    /// A style of another drawing is ignored.
    void setStyleId(CxDbObjectId style);
    /// All but the description is there.
    bool isValid() const;

    /// In no drawing yet, and without its name.
    std::unique_ptr<RvcDbCorridor> createCorridor() const;
    /// Adds the corridor to the drawing. Null: the record is not valid.
    CxDbObjectId execute() const;
};
