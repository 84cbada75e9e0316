#include "roadhost/commands.h"
#include "roadway/module/host_program.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <exception>
#include <vector>

namespace {

/// Goes on when the reader of the output has enough of it, or a file reaches its limit: the drawing is still saved.
void surviveLostOutput() {
    std::signal(SIGPIPE, SIG_IGN);
    std::signal(SIGXFSZ, SIG_IGN);
}

int run(std::span<const std::string> arguments) {
    const auto isHelp = [](const std::string& argument) { return argument == "--help" || argument == "-h"; };
    if (std::ranges::any_of(arguments, isHelp)) return help({});
    if (arguments.front() == "--version") return version({});
    const std::string& name = arguments.front();
    const auto command = std::ranges::find(commands, name, &Command::name);
    if (command == std::end(commands)) std::fprintf(stderr, "There is no command \"%s\".\n", name.c_str());
    // An empty argument is a variable that a script has not set, and there are no options.
    const auto isMistaken = [](const std::string& argument) { return argument.empty() || argument.starts_with("--"); };
    const bool canRun = command != std::end(commands) && std::ranges::none_of(arguments, isMistaken);
    return canRun ? command->run(arguments.subspan(1)) : usage();
}

} // namespace

int main(int argc, char** argv) {
    surviveLostOutput();
    std::vector<std::string> arguments(argv + 1, argv + argc);
    if (arguments.empty()) arguments.emplace_back("tour");
    useProductFolder();

    int code = 1;
    try {
        code = run(arguments);
    } catch (const std::exception& problem) {
        std::fprintf(stderr, "It could not be done: %s\n", problem.what());
    }
    const bool isLost = std::fflush(stdout) != 0 || std::ferror(stdout);
    if (isLost) std::fputs("Some of the output was lost.\n", stderr);
    return code == 0 && isLost ? 1 : code;
}
