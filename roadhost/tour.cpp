/*
 * Runs the other commands one after the other on a fresh sample road: save, rebuild, earthwork,
 * then one picture for each subject. Each step works on the file that the steps before it left in
 * the folder, so their order matters, and the first failure ends the tour with its code.
 */
#include "roadhost/commands.h"
#include "roadhost/earthwork.h"
#include "roadhost/opened_drawing.h"

#include <cstdio>
#include <filesystem>

int tour(std::span<const std::string> arguments) {
    if (arguments.size() > 1) return usage();
    const std::filesystem::path folder = std::filesystem::absolute(arguments.empty() ? "sample-road" : arguments[0]);
    std::filesystem::create_directories(folder);
    const std::string drawing = (folder / "sample.road").string();
    // Calls saveSample directly, so the check for an existing file that the sample command makes
    // does not apply here.
    if (const int code = saveSample(drawing)) return code;
    if (const int code = rebuild({&drawing, 1})) return code;
    // The opened drawing lives only as long as this statement, so it is gone before draw is given
    // the same file.
    if (OpenedDrawing opened(drawing); opened)
        printEarthwork(*opened, false);
    else
        return 1;

    std::printf("Pictures in %s\n", folder.c_str());
    constexpr const char* pictures[][2] = {{"plan", "the road from above"},
                                           {"model", "the road in space"},
                                           {"assemblies", "what its cross-sections are made of"},
                                           {"sections", "the sheet of its cross-sections"}};
    for (const auto& [subject, what] : pictures) {
        const std::string name = std::string(subject) + ".svg";
        if (const int code = draw(std::array{drawing, (folder / name).string(), std::string(subject)})) return code;
        std::printf("  %-15s %s\n", name.c_str(), what);
    }
    return 0;
}
