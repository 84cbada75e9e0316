#include "platform/common/contain.h"
#include "platform/common/reset.h"
#include "platform/common/scope.h"
#include "platform/common/text.h"
#include "platform/host/db/object_keeper.h"
#include "platform/host/db/undo.h"
#include "platform/host/rx/events.h"

#include <algorithm>
#include <deque>
#include <unordered_map>
#include <unordered_set>

namespace {

uint64_t lastCommandNumber = namelessCommand; // never goes back, a test's reset included

struct Commands {
    uint64_t number = 0; // 0 while none runs
    std::string name;
    std::vector<CxDbObjectIdArray> objects; // of the outermost command and those inside it
    std::unordered_set<CxDbObjectId> copies;
    std::deque<CxDbObjectId> queue;
    std::unordered_set<CxDbObjectId> queued; // what stands in it
    CxDbObjectIdArray postponed;             // to the next command in their drawing
};

Commands& commands() { return globalState<Commands>(); }

void takeUpPostponed(const CxDbDatabase& drawing) {
    for (const CxDbObjectId id : std::exchange(commands().postponed, {}))
        if (id.database() == &drawing)
            CommandScope::defer(id);
        else if (id.isValid())
            commands().postponed.push_back(id);
}

/// Calls the deferred objects. The queue grows while objects defer others, and themselves, anew. Gives how many came.
size_t workOffQueue() {
    Commands& now = commands();
    CxDbObjectIdArray postponed;
    std::unordered_map<CxDbObjectId, size_t> calls;
    for (const CxDbObjectId id : now.queue)
        calls.try_emplace(id);
    while (!now.queue.empty()) {
        const CxDbObjectId id = now.queue.front();
        now.queue.pop_front();
        now.queued.erase(id);
        // The objects of a round were deferred by those of the round before. So without a circle an object comes at
        // most as often as there are objects that it can build on, itself included.
        size_t& callsOfIt = calls[id];
        bool isDone = callsOfIt < calls.size();
        if (isDone) {
            ++callsOfIt;
            contain([&] {
                if (const auto object = open<CxDbObject>(id, Access::read))
                    isDone = object->commandEnded(now.name);
                else
                    ObjectKeeper::keepWork(id); // undo may bring it back
            });
        }
        if (!isDone && !std::ranges::count(postponed, id)) postponed.push_back(id);
    }
    now.postponed.insert(now.postponed.end(), postponed.begin(), postponed.end());
    return calls.size();
}

/// Works off the queue and lets derived data follow in turn, as long as one gives work to the other. In a circle that
/// would not end: what is left then waits for the next command in its drawing.
void finishCommand() {
    size_t most = workOffQueue();
    tellChangeEnded();
    for (size_t round = 0; !commands().queue.empty() && round <= most; ++round) {
        most = std::max(most, workOffQueue());
        tellChangeEnded();
    }
    Commands& now = commands();
    now.postponed.insert(now.postponed.end(), now.queue.begin(), now.queue.end());
    now.queue.clear();
    now.queued.clear();
}

} // namespace

uint64_t& runningCommand() { return commands().number; }

void postpone(CxDbObjectId object) { commands().postponed.push_back(object); }

int& PartialChange::count() {
    static int count = 0;
    return count;
}

void tellChangeEnded() {
    static bool isTold = false, isChangedAgain = false;
    isChangedAgain = true;
    if (isTold) return; // by those who hear of it
    const ValueScope telling(isTold, true);
    constexpr int mostRounds = 20; // objects that answer each other would go on for ever
    for (int round = 0; round < mostRounds && std::exchange(isChangedAgain, false); ++round)
        CxRxEvent::host().tell([](CxRxEventReactor& reactor) { reactor.changeEnded(); });
}

void workOnCopy(CxDbObjectId copy) {
    if (CommandScope::isRunning()) commands().copies.insert(copy);
}

CommandScope::CommandScope(CxDbDatabase& drawing, std::string name, CxDbObjectIdArray objects) : drawing_(drawing) {
    Commands& now = commands();
    if (now.objects.empty()) {
        now.number = name.empty() ? namelessCommand : ++lastCommandNumber;
        now.name = upperCase(name);
    }
    now.objects.push_back(std::move(objects));
}

CommandScope::~CommandScope() {
    Commands& now = commands();
    if (now.objects.size() == 1) {
        CxRxEvent::host().tell([&](CxRxEventReactor& reactor) { reactor.commandEnding(drawing_); });
        contain([&] {
            takeUpPostponed(drawing_);
            finishCommand();
        });
        now.number = 0;
        now.name.clear();
        now.copies.clear();
    }
    now.objects.pop_back();
}

std::string CommandScope::name() { return commands().name; }

bool CommandScope::isRunning() { return commands().number != 0; }

bool CommandScope::worksOn(CxDbObjectId object) {
    const Commands& now = commands();
    return now.copies.contains(object) ||
           std::ranges::any_of(now.objects, [&](const auto& given) { return std::ranges::count(given, object); });
}

bool CommandScope::defer(CxDbObjectId object) {
    Commands& now = commands();
    if (!isRunning()) return false;
    if (now.queued.insert(object).second) now.queue.push_back(object);
    return true;
}
