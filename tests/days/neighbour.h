// The drawing of somebody else, whose road and lines a user takes over into his own.
#pragma once

#include "tests/days/edits.h"
#include "tests/support/scratch_folder.h"

/// The drawing, for one day. It has a file as soon as somebody asks for it.
class Neighbour {
public:
    Neighbour();

    static RvcFilename file();
    /// Saves the drawing with another course of its road, unless nobody knows it yet. Says what has changed; "":
    /// nothing.
    static std::string change();

private:
    ScratchFolder folder_;
};

/// What a user may do with his neighbour's drawing.
std::span<const Edit> editsOfNeighbours();
