// Plays random cases of trials.
//
//     trials                                     a few cases of each
//     trials NAME --cases 5000 --jobs 4          that many of one trial, four at a time
//     trials NAME --seed 700000                  from that case on
//     trials NAME --again 3,0,12                 one case, by the choices that were told
//
// A case that fails is told in its shortest form: choices are left out and made smaller as long as it still fails.

#include "platform/common/text.h"
#include "roadway/module/host_program.h"
#include "tests/support/aside.h"
#include "tests/trials/trial.h"

#include <cstdio>
#include <cstdlib>
#include <map>
#include <optional>
#include <sstream>
#include <string_view>

size_t Choices::below(size_t count) {
    const size_t at = made_.size();
    const uint32_t number = !isGiven_ ? static_cast<uint32_t>(random_()) : at < given_.size() ? given_[at] : 0;
    made_.push_back(count > 0 ? static_cast<uint32_t>(number % count) : 0);
    return made_.back();
}

namespace {

using Numbers = Choices::Numbers;

struct Options {
    std::string trial; // "": all
    uint32_t cases = 3, seed = 1, jobs = 1;
    std::optional<Numbers> again;
};

std::string written(const Numbers& numbers) {
    std::string text;
    for (const uint32_t number : numbers)
        text += (text.empty() ? "" : ",") + std::to_string(number);
    return text;
}

Outcome playAgain(const Trial& trial, const Numbers& numbers) {
    return doAside([&](const Tell& tell) {
        Choices choices(numbers, tell);
        return trial.play(choices);
    });
}

/// Leaves out choices and makes them smaller as long as the case still fails, and as long as somebody would wait.
Outcome shorten(const Trial& trial, Numbers& numbers, Outcome outcome) {
    int tries = 400;
    const auto isAsBad = [&](const Numbers& plainer) {
        if (plainer == numbers || --tries < 0) return false;
        const Outcome other = playAgain(trial, plainer);
        if (other.fault.empty()) return false;
        numbers = plainer;
        outcome = other;
        return true;
    };
    for (bool isShorter = true; isShorter && tries > 0;) {
        isShorter = false;
        for (size_t count = numbers.size(); count > 0; count /= 2)
            for (size_t end = numbers.size(); end >= count && end > 0; end -= std::min(end, count)) {
                Numbers without = numbers, plain = numbers;
                without.erase(without.begin() + (end - count), without.begin() + end);
                std::fill(plain.begin() + (end - count), plain.begin() + end, 0);
                isShorter |= isAsBad(without) || isAsBad(plain);
                if (end > numbers.size()) end = numbers.size();
            }
        for (size_t i = 0; i < numbers.size(); ++i)
            for (uint32_t less = numbers[i]; less > 0; less /= 2) {
                Numbers smaller = numbers;
                smaller[i] -= less;
                if (isAsBad(smaller)) {
                    isShorter = true;
                    break;
                }
            }
    }
    while (!numbers.empty() && numbers.back() == 0)
        numbers.pop_back();
    return outcome;
}

/// Plays a case of a trial. Gives its shortest form when it fails; "" when all ways agree.
std::string playCase(const Trial& trial, uint32_t seed) {
    setEntropy(seed);
    const Outcome outcome = doAside([&](const Tell& tell) {
        Choices choices(seed, tell);
        const std::string fault = trial.play(choices);
        if (!fault.empty()) tell("\v" + written(choices.made()));
        return fault;
    });
    if (outcome.fault.empty()) return "";
    const size_t at = outcome.story.find('\v');
    if (at == std::string::npos) // it crashed, and its choices with it
        return formatText("%s, case %u fails:\n%s%s\n", trial.name, seed, outcome.story, outcome.fault);
    Numbers numbers;
    std::istringstream choices(outcome.story.substr(at + 1));
    for (std::string number; std::getline(choices, number, ',');)
        numbers.push_back(static_cast<uint32_t>(std::stoul(number)));
    const Outcome shortest = shorten(trial, numbers, {outcome.story.substr(0, at), outcome.fault});
    return formatText("%s, case %u fails. In short (--again %s):\n%s%s\n", trial.name, seed,
                      numbers.empty() ? "0" : written(numbers), shortest.story, shortest.fault);
}

/// Plays cases of a trial. Gives whether all ways agreed in all of them.
bool playAll(const Trial& trial, const Options& options) {
    if (options.again) {
        setEntropy(options.seed);
        const Outcome outcome = playAgain(trial, *options.again);
        std::printf("%s%s\n", outcome.story.c_str(), outcome.fault.empty() ? "All agree." : outcome.fault.c_str());
        return outcome.fault.empty();
    }
    uint32_t failed = 0;
    const auto playNext = [&](uint32_t next) { return playCase(trial, options.seed + next); };
    doAll(options.cases, options.jobs, playNext, [&](const std::string& report) {
        if (report.empty()) return;
        ++failed;
        std::printf("%s\n", report.c_str());
        std::fflush(stdout);
    });
    std::printf("%s: %u of %u cases agree.\n", trial.name, options.cases - failed, options.cases);
    std::fflush(stdout);
    return failed == 0;
}

int explain() {
    std::puts("trials [NAME] [--cases N] [--seed N] [--jobs N] [--again N,N,...]");
    for (const Trial& trial : allTrials())
        std::printf("  %-12s %s\n", trial.name, trial.question);
    return 2;
}

} // namespace

int main(int count, char** arguments) {
    Options options;
    const std::map<std::string_view, uint32_t*> numbers{
        {"--cases", &options.cases}, {"--seed", &options.seed}, {"--jobs", &options.jobs}};
    for (int i = 1; i < count; ++i) {
        const std::string_view argument = arguments[i];
        const bool hasValue = i + 1 < count;
        if (const auto number = numbers.find(argument); number != numbers.end() && hasValue) {
            *number->second = static_cast<uint32_t>(std::strtoul(arguments[++i], nullptr, 10));
        } else if (argument == "--again" && hasValue) {
            options.again.emplace();
            std::istringstream choices(arguments[++i]);
            for (std::string choice; std::getline(choices, choice, ',');)
                options.again->push_back(static_cast<uint32_t>(std::strtoul(choice.c_str(), nullptr, 10)));
        } else if (!argument.starts_with('-') && options.trial.empty()) {
            options.trial = argument;
        } else {
            return explain();
        }
    }
    useProductFolder();
    const LoadedModule module;
    if (!module) return 2;
    bool isKnown = false, areGood = true;
    for (const Trial& trial : allTrials())
        if (options.trial.empty() || options.trial == trial.name) {
            isKnown = true;
            areGood &= playAll(trial, options);
        }
    return !isKnown ? explain() : areGood ? 0 : 1;
}
