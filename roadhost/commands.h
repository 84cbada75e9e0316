// What the host program can do. Each command has a file of its own.
#pragma once

#include "platform/common/status.h"

#include <span>
#include <string>
#include <string_view>

struct Command {
    std::string_view name, arguments, what;
    /// Runs the command and answers the exit code of the program.
    int (*run)(std::span<const std::string> arguments);
};

/// Runs the commands below one after the other on a drawing of its own.
int tour(std::span<const std::string> arguments);

int sample(std::span<const std::string> arguments);
/// Makes the sample road and saves it in place of the file, which stays when that fails. Answers the exit code.
int saveSample(const std::string& file);
int rebuild(std::span<const std::string> arguments);
int section(std::span<const std::string> arguments);
int draw(std::span<const std::string> arguments);
int solids(std::span<const std::string> arguments);
int earthwork(std::span<const std::string> arguments);
int trust(std::span<const std::string> arguments);
int help(std::span<const std::string> arguments);
int version(std::span<const std::string> arguments);

constexpr Command commands[] = {
    {"tour", "[FOLDER]", "makes the sample road anew, builds it, and draws pictures of it", tour},
    {"sample", "DRAWING", "makes a drawing with the sample road, its corridor not yet built", sample},
    {"rebuild", "DRAWING", "builds every corridor of a drawing and saves it", rebuild},
    {"section", "DRAWING STATION", "prints the cross-sections at a station, a line for each point", section},
    {"draw", "DRAWING PICTURE.svg [plan | model | assemblies | sections]",
     "writes a picture of the road from above or in space, of its assemblies, or of its cross-sections", draw},
    {"solids", "DRAWING", "turns corridors into solids, prints what each is made of and its volume, and saves them",
     solids},
    {"earthwork", "DRAWING [REPORT.xml]",
     "prints how much is cut, filled and built between the sample lines, and saves that as a document", earthwork},
    {"trust", "FOLDER", "lets subassembly code run from a folder and all below it, from now on", trust},
    {"help", "", "prints this list", help},
    {"version", "", "prints the version of the program", version},
};

/// Prints how the program is used, or what has failed; answers the exit code.
int usage();
int failed(const char* what, Crvx::ErrorStatus status);
