#include "platform/framework/texts.h"
#include "platform/host/db/object_keeper.h"
#include "platform/host/db/undo.h"
#include "platform/host/reset.h"
#include "platform/host/rx/events.h"

#include <algorithm>
#include <unordered_set>

namespace {

uint64_t lastCommandNumber = 0; // never goes back, a test's reset included

struct Commands {
    uint64_t number = 0; // 0 while none runs
    std::string name;
    std::vector<CxDbObjectIdArray> objects; // of the outermost command and those inside it
    CxDbObjectIdArray queue, nextQueue;
    std::unordered_set<CxDbObjectId> queued, called;
};

Commands& commands() { return globalState<Commands>(); }

/// The queue may grow meanwhile.
void workOffQueue() {
    Commands& now = commands();
    for (size_t next = 0; next < now.queue.size(); ++next) {
        const CxDbObjectId id = now.queue[next];
        now.called.insert(id);
        if (auto object = open<CxDbObject>(id, Access::read))
            if (!object->commandEnded(now.name)) CommandScope::defer(id);
    }
    now.called.clear();
    now.queue = std::exchange(now.nextQueue, {});
    now.queued = {now.queue.begin(), now.queue.end()};
}

} // namespace

uint64_t runningCommand() { return commands().number; }

CommandScope::CommandScope(CxDbDatabase& drawing, std::string name, CxDbObjectIdArray objects) : drawing_(drawing) {
    Commands& now = commands();
    if (now.objects.empty()) {
        now.number = ++lastCommandNumber;
        now.name = upperCase(name);
    }
    now.objects.push_back(std::move(objects));
}

CommandScope::~CommandScope() {
    Commands& now = commands();
    if (now.objects.size() == 1) {
        CxRxEvent::host().tell([&](CxRxEventReactor& reactor) { reactor.commandEnding(drawing_); });
        workOffQueue();
        now.number = 0;
        now.name.clear();
    }
    now.objects.pop_back();
}

std::string CommandScope::name() { return commands().name; }

bool CommandScope::isRunning() { return commands().number != 0; }

bool CommandScope::worksOn(CxDbObjectId object) {
    return std::ranges::any_of(commands().objects,
                               [&](const auto& given) { return std::ranges::count(given, object); });
}

bool CommandScope::defer(CxDbObjectId object) {
    Commands& now = commands();
    if (!isRunning()) return false;
    if (now.called.contains(object)) {
        if (!std::ranges::count(now.nextQueue, object)) now.nextQueue.push_back(object);
    } else if (now.queued.insert(object).second)
        now.queue.push_back(object);
    return true;
}
