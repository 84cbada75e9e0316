// Making a corridor that stands for one of another drawing, with the defaults of its own.
#pragma once

#include "platform/base/references.h"

#include <memory>
#include <string>

class CxDbDatabase;
class RvcDbCorridor;

/// Which one that is. Other modules fill it in before they ask for the corridor.
ReferenceCreationContext& corridorCreationContext();

/// What a new corridor is to be. Its baselines and regions come later.
struct RvcCorridorCreationRecord {
    const ReferenceCreationContext* context = nullptr; // see corridorCreationContext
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
