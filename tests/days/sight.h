// What there is in a drawing: everything that was entered and everything that follows from it, thing by thing.
#pragma once

#include "platform/host/db/object_id.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

class CxDbDatabase;
class CxDbEntity;

/// A cross-section, a line, a surface, a setting.
struct SeenThing {
    /// What is no measure: codes, names, which points a link joins.
    struct Part {
        const char* what;
        size_t digest = 0;
        std::string filed = {}; // as a file would have it
    };

    std::vector<double> numbers; // places and sizes
    std::vector<Part> parts{{"codes, names or links"}};
    CxDbHandle corridor = {}; // that it belongs to; null: to none, or to several
    bool isEntered = false;   // by a user; the others can be made again
    bool isOfEditor = false;  // of the section editor, which files don't have
    bool isUnseen = false;    // baselines without regions and locks of profiles, which junctions make and keep
    bool isLeftOver = false;  // what it is built from is gone: it shows what was built last, and nobody can repeat that
};

/// What the part of a thing is called that has its own GUID, and the one that has what waits for something to come
/// back.
inline constexpr const char *identity = "GUID or name", *waiting = "settings that wait";

/// Everything in a drawing, by what a person would call it.
using Sight = std::map<std::string, SeenThing>;

Sight lookAt(CxDbDatabase& drawing);
/// What people read in a drawing: the picture of each entity, what the property panel says of it, and quantities.
Sight readingOf(CxDbDatabase& drawing);
/// An entity as it is drawn in plan and in space.
SeenThing pictureOf(CxDbEntity& entity);

/// Says what is different, a line for each of the first few things. Empty: nothing of what is compared.
std::string differences(
    const Sight& wanted, const Sight& found,
    const std::function<bool(const SeenThing&)>& isCompared = [](const SeenThing&) { return true; });
