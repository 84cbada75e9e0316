#include "roadhost/commands.h"
#include "sample/host_program.h"

#include <algorithm>
#include <vector>

int main(int argc, char** argv) {
    std::vector<std::string> arguments(argv + 1, argv + argc);
    if (arguments.empty()) arguments.emplace_back("tour");
    useProgramFolder();

    const auto command = std::ranges::find(commands, arguments.front(), &Command::name);
    return command == std::end(commands) ? usage() : command->run(std::span(arguments).subspan(1));
}
