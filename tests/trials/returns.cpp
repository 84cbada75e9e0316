#include "platform/common/text.h"
#include "platform/host/db/undo.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "tests/trials/random_job.h"
#include "tests/trials/trials.h"

namespace {

struct Part {
    std::string name;
    CxDbObjectId id;
};

/// Something of a job that a user may erase for a while.
Part anyPart(const RandomJob& job, size_t choice) {
    const RandomRoad& road = *job.road;
    switch (choice) {
    case 0: return {"ground", road.road.ground};
    case 1: return {"profile", road.road.profile};
    case 2: return {"alignment", road.road.alignment};
    case 3: return {"first assembly", road.assemblies.front()};
    case 4: return {"last assembly", road.assemblies.back()};
    case 5: return {"corridor", road.corridor};
    case 6: return {"surface", open<RvcDbCorridor>(road.corridor, Access::read)->surfaces()[0].surfaceEntityId};
    default: return {"group of sample lines", job.sampleLines};
    }
}
constexpr size_t partCount = 8;

void erase(RandomJob& job, const Part& part, bool erasing) {
    const WorkingDatabase working(&job.drawing());
    const CommandScope command(job.drawing(), erasing ? "ERASE" : "OOPS");
    open<CxDbObject>(part.id, Access::write, {.acceptErased = true})->erase(erasing);
}

void edit(RandomJob& job, const LineEdit& edit) {
    const WorkingDatabase working(&job.drawing());
    const CommandScope command(job.drawing(), "EDIT");
    edit.apply(job.road->road, 1);
}

} // namespace

std::string playReturns(Choices& choices) {
    RandomJob job(choices), other(job);
    for (size_t count = 1 + choices.below(3); count > 0; --count) {
        const Part part = anyPart(other, choices.below(partCount));
        choices.tell("One of two erases the " + part.name);
        const size_t before = other.drawing().undo().undoCount();
        erase(other, part, true);
        const bool isUndone = choices.oneIn(4);
        if (choices.oneIn(3)) {
            choices.tell("He builds his road");
            other.rebuild();
        }
        for (size_t edits = choices.below(3); edits > 0; --edits) {
            const LineEdit change = anyLineEdit(choices);
            if (!(other.road->road.*change.changed).isAlive()) continue;
            choices.tell((isUndone ? "He alone: " : "Both: ") + change.what);
            if (!isUndone) edit(job, change);
            edit(other, change);
        }
        if (!isUndone) {
            choices.tell("He brings back the " + part.name);
            erase(other, part, false);
            continue;
        }
        choices.tell("He undoes all that");
        const WorkingDatabase working(&other.drawing());
        while (other.drawing().undo().undoCount() > before)
            other.drawing().undo().undo();
    }
    if (choices.oneIn(3)) {
        choices.tell("He closes his drawing and opens it again");
        other.reopen();
    }
    job.rebuild();
    other.rebuild();
    return difference(job.measure(), other.measure());
}
