/*
 * Adds up three change counters, so comparing one number is enough to notice a change in any.
 */
#include "roadway/corridor/model/road_changes.h"

#include "platform/alignments/alignment.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/model/corridor.h"

uint64_t changesOfRoads() {
    return desc<RvcDbCorridor>()->changeCount() + desc<RvcDbAlignment>()->changeCount() +
           desc<RvcDbVAlignment>()->changeCount();
}
