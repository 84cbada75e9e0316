// A drawing in a host that has the corridor module.
#pragma once

#include "platform/host/db/database.h"
#include "roadway/module/host_program.h"

#include <string>

/// The working drawing, read from a file. False: the module or the drawing does not open, and the user knows which.
class OpenedDrawing {
public:
    explicit OpenedDrawing(const std::string& file);
    explicit operator bool() const { return isOpen_; }
    CxDbDatabase& operator*() { return drawing_; }
    CxDbDatabase* operator->() { return &drawing_; }

private:
    const LoadedModule module_;
    CxDbDatabase drawing_;
    const WorkingDatabase working_{&drawing_};
    bool isOpen_ = false;
};

/// Whether all corridors are up to date. Tells the user which are not: what is computed from them is of no use.
bool areCorridorsBuilt(CxDbDatabase& drawing);
