#include "platform/windows/environment.h"
#include "roadhost/commands.h"
#include "tests/support/host_program.h"

#include <algorithm>
#include <cstdio>
#include <vector>

namespace {

int usage() {
    std::puts("roadhost COMMAND ...");
    for (const Command& command : commands)
        std::printf("  %s %s  %s\n", command.name.data(), command.arguments.data(), command.what.data());
    return 2;
}

} // namespace

int main(int argc, char** argv) {
    std::vector<std::string> arguments(argv + 1, argv + argc);
    if (arguments.empty()) arguments.emplace_back("tour");
    RvcWin32Utils::setEnvironment("INSTALL_DIR", programFolder().string());

    const auto command = std::ranges::find(commands, arguments.front(), &Command::name);
    return command == std::end(commands) ? usage() : command->run(std::span(arguments).subspan(1));
}
