// Whether somebody would wait for an edit in a large project: what it costs to make, change and erase one thing among
// many of its kind. Ends with 1 when a thing costs more than it may.
//
//     growth_bench [name, or part of names]
#include "bench/growth/things.h"
#include "platform/host/db/undo.h"
#include "roadway/module/host_program.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <functional>
#include <string>
#include <string_view>

namespace {

/// The time that each of a few steps takes, in milliseconds of a processor.
double timeOf(int steps, const std::function<void(int)>& step) {
    const std::clock_t start = std::clock();
    for (int i = 0; i < steps; ++i)
        step(i);
    return 1e3 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC / steps;
}

/// Measures the edits of a thing. Gives how many milliseconds the longest of them takes.
double measure(const Thing& thing) {
    Work work;
    thing.prepare(work);
    work.drawing.undo().clear();
    const int few = std::max(1, thing.count / 10), middle = thing.count / 2;
    const auto run = [&](void (*act)(Work&, int), int number) {
        const CommandScope command(work.drawing, "EDIT");
        act(work, number);
    };
    const auto undo = [&](int) { work.drawing.undo().undo(); };
    for (int i = 0; i < thing.count - few; ++i)
        run(thing.make, i);
    const double making = timeOf(few, [&](int i) { run(thing.make, thing.count - few + i); });
    const double changing = timeOf(few, [&](int i) { run(thing.change, middle + i); });
    const double undoing = timeOf(few, undo);
    const double erasing = timeOf(few, [&](int i) { run(thing.erase, middle - i); });
    const double returning = timeOf(few, undo);
    std::printf("%-27s %4d  make %6.2f  change %6.2f  undo %6.2f  erase %6.2f  undo %6.2f ms\n", thing.name,
                thing.count, making, changing, undoing, erasing, returning);
    std::fflush(stdout);
    return std::max({making, changing, undoing, erasing, returning});
}

} // namespace

int main(int argc, char** argv) {
    const LoadedModule module;
    useProductFolder();
    const std::string_view wanted = argc > 1 ? argv[1] : "";
    const bool isName = std::ranges::any_of(allThings(), [&](const Thing& thing) { return thing.name == wanted; });
    std::string slow;
    for (const Thing& thing : allThings())
        if (isName ? thing.name == wanted : std::string_view(thing.name).find(wanted) != std::string_view::npos)
            if (measure(thing) > thing.longest) slow += std::string(slow.empty() ? "" : ", ") + thing.name;
    if (slow.empty()) return 0;
    std::printf("People wait for these: %s\n", slow.c_str());
    return 1;
}
