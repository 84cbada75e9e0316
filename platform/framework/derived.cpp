#include "platform/framework/derived.h"

#include "platform/common/contain.h"
#include "platform/common/reset.h"
#include "platform/framework/entity.h"
#include "platform/framework/relations.h"
#include "platform/host/db/database.h"
#include "platform/host/db/entity.h"
#include "platform/host/rx/events.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <map>
#include <set>
#include <typeindex>
#include <unordered_map>
#include <unordered_set>

namespace {

struct Pass {
    std::set<CxDbObjectId> waiting;
    std::map<CxDbObjectId, bool> busy;              // true until the object has followed and only tells others
    std::unordered_set<CxDbObjectId> known;         // those that wait, and others that are not derived
    std::unordered_map<CxDbObjectId, size_t> calls; // of one pass
    std::set<CxDbObjectId> changed;                 // their dependents are looked up when the pass begins
    CxDbObjectIdArray undone;                       // what undo has changed
};

Pass& pass() { return globalState<Pass>(); }

/// The object as a derived one; null when it is none. Each class is asked once: that costs more than all else that is
/// done for the thousands of objects that depend on a road.
DerivedObject* derivedBehind(CxDbObject* object) {
    if (!object) return nullptr;
    static std::unordered_map<std::type_index, bool> classes;
    const auto [isDerived, isNew] = classes.try_emplace(typeid(*object));
    if (isNew) isDerived->second = dynamic_cast<DerivedObject*>(object) != nullptr;
    return isDerived->second ? dynamic_cast<DerivedObject*>(object) : nullptr;
}

/// Lets an object take part whose sources have changed, unless it follows them right now.
void takePart(CxDbObjectId id) {
    Pass& now = pass();
    const auto busy = now.busy.find(id);
    const bool isFollowing = busy != now.busy.end() && busy->second;
    if (!isFollowing && now.known.insert(id).second && derivedBehind(objectBehind(id))) now.waiting.insert(id);
}

/// Lets one object follow, those of its sources first that wait too.
void follow(CxDbObjectId id) {
    Pass& now = pass();
    now.waiting.erase(id);
    now.known.erase(id);
    const struct Busy {
        CxDbObjectId id;
        explicit Busy(CxDbObjectId id) : id(id) { pass().busy[id] = true; }
        ~Busy() { pass().busy.erase(id); }
    } busy(id);
    const auto isWaiting = [&](CxDbObjectId source) { return now.waiting.contains(source); };
    CxDbObjectIdArray sources;
    std::ranges::copy_if(namedBy(id), std::back_inserter(sources), isWaiting);
    for (const CxDbObjectId source : sources)
        if (isWaiting(source)) follow(source);
    size_t& calls = now.calls[id];
    if (calls >= now.calls.size()) return;
    ++calls;
    contain([&] {
        const auto object = open<CxDbObject>(id, Access::read);
        DerivedObject* derived = derivedBehind(object.get());
        if (!derived) return;
        const UnrecordedRemaking unrecorded(*id.database());
        derived->followSources();
        now.busy[id] = false; // who hears of its change may change its sources once more
    });
}

/// Lets all take part that are built from what undo has changed.
void takeUndone() {
    CxDbObjectIdArray reached = std::exchange(pass().undone, {});
    std::unordered_set<CxDbObjectId> known;
    const auto isNew = [&](CxDbObjectId id) { return known.insert(id).second; };
    std::erase_if(reached, std::not_fn(isNew));
    for (size_t next = 0; next < reached.size(); ++next) {
        const CxDbObjectId id = reached[next];
        followLater(id);
        if (const auto entity = open<CxDbEntity>(id, Access::read, {.acceptErased = true}))
            entity->recordGraphicsModified();
        std::ranges::copy_if(builtFrom(id), std::back_inserter(reached), isNew);
    }
}

/// Lets the derived data of a drawing follow, or all that there is.
void followIn(const CxDbDatabase* drawing) {
    takeUndone();
    Pass& now = pass();
    for (const CxDbObjectId id : std::exchange(now.changed, {}))
        std::ranges::for_each(builtFrom(id), takePart);
    const bool isOutermost = now.busy.empty();
    if (isOutermost)
        for (const CxDbObjectId id : now.waiting)
            now.calls.try_emplace(id);
    const auto isMeant = [&](CxDbObjectId id) { return !drawing || id.database() == drawing; };
    const auto next = [&] { return std::ranges::find_if(now.waiting, isMeant); };
    for (auto id = next(); id != now.waiting.end(); id = next())
        follow(*id);
    now.known.clear();
    if (isOutermost) now.calls.clear();
}

class PassReactor : public CxRxEventReactor {
public:
    PassReactor() { CxRxEvent::host().add(this); }
    void changeEnded() override { followIn(nullptr); }
};

[[maybe_unused]] PassReactor& reactor = *new PassReactor; // outlives every drawing

} // namespace

std::optional<uint64_t> contentSignatureOf(CxDbObjectId id) {
    const auto object = open<CxDbObject>(id, Access::read, {.acceptErased = true});
    const DerivedObject* derived = derivedBehind(object.get());
    if (!derived) return {};
    return object->isErased() ? 0 : derived->contentSignature();
}

void followLater(CxDbObjectId id) {
    if (!pass().busy.contains(id)) takePart(id);
}

void letDependentsFollow(CxDbObjectId id) {
    // One command may change a road a thousand times, and each time thousands of sections name it.
    if (pass().busy.empty())
        pass().changed.insert(id);
    else
        std::ranges::for_each(builtFrom(id), takePart);
}

void followUndone(CxDbObjectId id) { pass().undone.push_back(id); }

void followChanges(const CxDbDatabase& drawing) { followIn(&drawing); }
