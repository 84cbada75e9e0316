// What the host program can do. Each command has a file of its own.
#pragma once

#include <span>
#include <string>
#include <string_view>

struct Command {
    std::string_view name, arguments, what;
    /// Answers the exit code of the program.
    int (*run)(std::span<const std::string> arguments);
};

/// Loads the module, makes a drawing, saves it, opens it again and unloads the module; says each step in plain words.
int tour(std::span<const std::string> arguments);

/// Writes a drawing as an SVG picture: its plan, or its model with light and shade.
int draw(std::span<const std::string> arguments);

constexpr Command commands[] = {
    {"tour", "", "loads the corridor module, makes a drawing, saves it and opens it again", tour},
    {"draw", "DRAWING PICTURE.svg [model]", "writes a picture of a drawing: its plan, or its model in space", draw},
};
