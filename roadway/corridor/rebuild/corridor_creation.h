// Corridors that stand for one of another drawing, see platform/entities/references.h.
//
// They come with the alignments and profiles that they run along, and with their assemblies, which are not shown. A
// surface at which the source aims stays where it is: nothing is built here.
#pragma once

#include "platform/entities/references.h"

#include <memory>
#include <string>

class CxDbDatabase;
class RvcDbCorridor;

/// Says for which corridor one is to be made. Other modules fill it in before they ask for the corridor.
ReferenceCreationContext& corridorCreationContext();

/// What a new corridor is to be. Its baselines and regions come later.
struct RvcCorridorCreationRecord {
    const ReferenceCreationContext* context = nullptr; // see corridorCreationContext
    std::string name, description, layer;
    CxDbDatabase* database = nullptr;
    CxDbObjectId styleId;

    /// Sets the style; one of another drawing is ignored.
    void setStyleId(CxDbObjectId style);
    /// Whether the record has all but the description.
    bool isValid() const;

    /// Makes the corridor, in no drawing yet and without its name.
    std::unique_ptr<RvcDbCorridor> createCorridor() const;
    /// Adds the corridor to the drawing, as its source is now. Null: the record is not valid, or the drawing of the
    /// source was never saved.
    CxDbObjectId execute() const;
};

struct RvcCorridorReferenceHandler {
    /// Tells the platform how references to corridors are made and refreshed.
    static void registerHandlers();
    /// Fills the list anew: for each baseline its alignment and its profile, then those of the offset baselines
    /// of its regions. Ids come as often as they are used. The list stays when the corridor does not open.
    static void collectDependencyIds(CxDbObjectId corridor, CxDbObjectIdArray& ids);
    /// Makes the corridor that the creation context names, in the working drawing. False: none was made.
    static bool createReference();
    /// Takes over what has changed in the source. False: nothing has, or the corridor is none that stands for another.
    static bool synchronizeReference(CxDbObjectId corridor);
};
