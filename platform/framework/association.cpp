/*
 * Stores which objects an action depends on and decides when its work is done. ActionRelations
 * receives the changes of those objects and puts the action into one shared set of due actions,
 * ordered by rank. ActionReactor empties that set through evaluateDue when a change or a command
 * ends; evaluateIfDue and commandEnded are further ways in. The id of the action at work is shared
 * too: while it is set, no second evaluation starts and the action's own changes are ignored.
 */
#include "platform/framework/association.h"

#include "platform/common/contain.h"
#include "platform/common/reset.h"
#include "platform/common/scope.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/database.h"
#include "platform/host/rx/events.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

// ---- The object

CxDbObjectIdArray CxDbAssocActionBody::dependencies() const {
    assertReadEnabled();
    CxDbObjectIdArray ids;
    for (const Dependency& dependency : dependencies_)
        ids.push_back(dependency.id);
    return ids;
}

void CxDbAssocActionBody::removeAllDependencies() {
    assertWriteEnabled();
    dependencies_.clear();
}

int32_t CxDbAssocActionBody::status() const {
    assertReadEnabled();
    return status_;
}

void CxDbAssocActionBody::setStatus(int32_t status) {
    assertWriteEnabled();
    status_ = status;
}

void CxDbAssocActionBody::Dependency::fields(FieldList& file) {
    file.softPointer(id);
    file.value(rank);
}

void CxDbAssocActionBody::fields(FieldList& file) {
    CxDbObject::fields(file);
    file.value(dependencies_);
    file.value(status_);
}

void RvcDbAssocActionBody::fields(FieldList& file) {
    CxDbAssocActionBody::fields(file);
    file.value(kind_);
}

CxDbObjectId RvcDbAssocActionBody::create(const CxRxClass* body, CxDbObjectId owner, int32_t kind) {
    auto made = body && owner.isValid() ? body->create() : nullptr;
    // The class is tested while `made` still owns the object, so an object of another class is
    // freed on return. Ownership moves only after the test.
    if (!dynamic_cast<RvcDbAssocActionBody*>(made.get())) return {};
    std::unique_ptr<RvcDbAssocActionBody> action(static_cast<RvcDbAssocActionBody*>(made.release()));
    action->kind_ = kind;
    return owner.database()->add(std::move(action), owner)->objectId();
}

CxDbObjectId RvcDbAssocActionBody::find(CxDbObjectId owner, const CxRxClass* body, int32_t kind) {
    const auto object = open<CxDbObject>(owner, Access::read);
    if (!object || !body) return {};
    // The first match in the order of ownedObjects wins. Classes derived from `body` match as
    // well.
    for (const CxDbObjectId id : object->ownedObjects())
        if (const auto action = open<RvcDbAssocActionBody>(id, Access::read);
            action && action->isA()->derivesFrom(body) && action->kind_ == kind)
            return id;
    return {};
}

int32_t RvcDbAssocActionBody::kind() const {
    assertReadEnabled();
    return kind_;
}

// A repeated call never lowers the rank: 2 and then 1 leaves 2, 1 and then 3 gives 3. A null id is
// dropped before write access is demanded.
void RvcDbAssocActionBody::dependOn(CxDbObjectId id, uint32_t rank) {
    if (id.isNull()) return;
    assertWriteEnabled();
    const auto known = std::ranges::find(dependencies_, id, &Dependency::id);
    if (known == dependencies_.end())
        dependencies_.push_back({id, rank});
    else
        known->rank = std::max(known->rank, rank);
}

uint32_t RvcDbAssocActionBody::rank() const {
    assertReadEnabled();
    uint32_t highest = 0;
    for (const Dependency& dependency : dependencies_)
        highest = std::max(highest, dependency.rank);
    return highest;
}

// ---- When it is evaluated

namespace {

struct DueActions {
    std::set<std::pair<uint32_t, CxDbObjectId>> due; // by rank; of several with one rank the oldest comes first
    CxDbObjectId evaluated;                          // the one that works now

    // Searches by id alone: the rank in an entry is the one from the moment the action became due,
    // and dependOn may have raised it since.
    bool isDue(CxDbObjectId action) const {
        return std::ranges::any_of(due, [&](const auto& entry) { return entry.second == action; });
    }
};

DueActions& actions() { return globalState<DueActions>(); }

void evaluate(CxDbObjectId id) {
    const ValueScope evaluated(actions().evaluated, id);
    contain([&] {
        // An action that does not open for write is skipped. The callers have already taken its
        // entry out of the set, so it is not tried again for that entry.
        if (const auto action = open<RvcDbAssocActionBody>(id, Access::write)) action->onEvaluate();
    });
}

void evaluateDue() {
    // From within an evaluation this does nothing. What became due meanwhile stays in the set, and
    // if the loop below started that evaluation, its next turn finds it.
    if (!actions().evaluated.isNull()) return;
    // Actions that build on each other in a circle would go on for ever.
    constexpr int mostTimes = 20;
    // Counts for this call alone. When an action comes up for the 21st time, its entry is removed
    // but no work is done, so the set can still run empty.
    std::map<CxDbObjectId, int> times;
    // The entry leaves the set before its action works, so later changes can file it anew. Taking
    // the first entry each time lets an action of lower rank that has just become due go ahead of
    // those already waiting.
    while (!actions().due.empty())
        if (const CxDbObjectId next = actions().due.extract(actions().due.begin()).value().second;
            ++times[next] <= mostTimes)
            evaluate(next);
}

/// Lets actions take part in the relations between objects.
class ActionRelations : public TesObjRelGraphNotificationProtocol {
public:
    void notify(CxDbObject* target, const RelatedChange& change) override {
        auto& action = static_cast<RvcDbAssocActionBody&>(*target);
        if (action.status() == CxDbAssocActionBody::done || action.objectId() == actions().evaluated) return;
        // The hooks below may alter the action, so write access comes first; without it the change
        // is dropped.
        const WriteAccess write(action);
        if (!write) return;
        // An erased dependency goes to its own hook and does not by itself make the action due.
        if (change.kind == RelatedChange::Kind::erased)
            action.onDependencyErased(change.source.objectId());
        else if (action.isRelevantObjectChange(change)) {
            actions().due.emplace(action.rank(), action.objectId());
            CommandScope::defer(action.objectId());
        }
    }
    void collectDependencies(const CxDbObject* target, ReferenceCollector& references) override {
        for (const CxDbObjectId id : static_cast<const RvcDbAssocActionBody*>(target)->dependencies())
            references.add(id);
    }
    bool isBuiltFrom(const CxDbObject* target, CxDbObjectId id) const override {
        return static_cast<const RvcDbAssocActionBody*>(target)->isBuiltFrom(id);
    }
};

class ActionReactor : public CxRxEventReactor {
public:
    ActionReactor() {
        descriptorOf<RvcDbAssocActionBody>()->addX(descriptorNamed(typeKey<TesObjRelGraphNotificationProtocol>()),
                                                   std::make_unique<ActionRelations>());
        CxRxEvent::host().add(this);
    }
    /// Leaves what was inserted into a drawing as it is there where it comes from. Within one drawing a copy shares
    /// lines with its source, and may have to make its own.
    void objectsCloned(const IdMap& ids) override {
        if (ids.from == ids.to) return;
        for (const auto& [source, clone] : ids.all())
            if (const auto action = open<RvcDbAssocActionBody>(clone, Access::read))
                actions().due.erase({action->rank(), clone});
    }
    void changeEnded() override { evaluateDue(); }
    void commandEnding(CxDbDatabase&) override { evaluateDue(); }
};

[[maybe_unused]] ActionReactor& reactor = *new ActionReactor; // outlives every drawing

} // namespace

void RvcDbAssocActionBody::evaluateIfDue(CxDbObjectId action) {
    if (!actions().evaluated.isNull()) return;
    // Takes out this action alone, before it works, so that the next evaluateDue does not repeat
    // it. Others keep waiting, even those of lower rank.
    if (std::erase_if(actions().due, [&](const auto& entry) { return entry.second == action; })) evaluate(action);
}

bool RvcDbAssocActionBody::commandEnded(std::string_view) {
    // Works off the whole set to keep the order of ranks: with three due actions in the queue, the
    // first call evaluates all three and the later ones find nothing left, unless something
    // changed in between.
    if (actions().isDue(objectId())) evaluateDue();
    return true;
}
