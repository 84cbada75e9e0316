// What it costs to make, change and erase one thing, by how many of its kind there are: it should be the same each
// time.
//
//     growth_bench [name, or part of names]
#include "bench/growth/things.h"
#include "platform/host/db/undo.h"
#include "roadway/module/host_program.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <functional>
#include <string_view>

namespace {

/// The time that each of a few steps takes, in microseconds of a processor.
double timeOf(int steps, const std::function<void(int)>& step) {
    const std::clock_t start = std::clock();
    for (int i = 0; i < steps; ++i)
        step(i);
    return 1e6 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC / steps;
}

void measure(const Thing& thing) {
    Work work;
    thing.prepare(work);
    work.drawing.undo().clear();
    int count = 0;
    for (const int size : {thing.most / 16, thing.most / 4, thing.most}) {
        const int few = std::max(1, size / 10), middle = size / 2;
        const auto run = [&](void (*act)(Work&, int), int number) {
            const CommandScope command(work.drawing, "EDIT");
            act(work, number);
        };
        const auto make = [&](int) { run(thing.make, count++); };
        const auto undo = [&](int) { work.drawing.undo().undo(); };
        while (count < size - few)
            make(0);
        const double making = timeOf(few, make);
        const double changing = timeOf(few, [&](int i) { run(thing.change, middle + i); });
        const double undoing = timeOf(few, undo);
        const double erasing = timeOf(few, [&](int i) { run(thing.erase, middle - i); });
        const double returning = timeOf(few, undo);
        std::printf("%-27s %4d  make %8.1f  change %8.1f  undo %8.1f  erase %8.1f  undo %8.1f us\n", thing.name, size,
                    making, changing, undoing, erasing, returning);
        std::fflush(stdout);
    }
}

} // namespace

int main(int argc, char** argv) {
    const LoadedModule module;
    useProductFolder();
    const std::string_view wanted = argc > 1 ? argv[1] : "";
    const bool isName = std::ranges::any_of(allThings(), [&](const Thing& thing) { return thing.name == wanted; });
    for (const Thing& thing : allThings())
        if (isName ? thing.name == wanted : std::string_view(thing.name).find(wanted) != std::string_view::npos)
            measure(thing);
}
