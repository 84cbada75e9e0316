// How the members of RvcDbCorridor read a record and store into one.
#pragma once

#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"

#include <functional>
#include <type_traits>

inline const RvcImpCorridor& readable(const RvcDbCorridor& corridor) {
    corridor.assertReadEnabled();
    return corridor.imp();
}

/// Asks a record that may be missing.
template <class Maybe, class Question> auto of(const Maybe& record, Question question) {
    using Answer = std::remove_cvref_t<std::invoke_result_t<Question, decltype(*record)>>;
    return record ? std::optional<Answer>(std::invoke(question, *record)) : std::nullopt;
}

/// Whether a corridor can refer to an object: one of another drawing would be lost when this one is saved.
inline bool canReferTo(const RvcDbCorridor& corridor, CxDbObjectId id) {
    return id.isNull() || !corridor.database() || id.database() == corridor.database();
}

/// What a new value does to the baseline or the region that it belongs to.
enum class Effect { none, outdatesBaseline, outdatesRegion };

/// Stores a value where it differs and records the change before. False: there is no such record.
template <class Record, class Field, class V>
bool store(RvcDbCorridor& corridor, ChangeCode code, const ChangeKeys& at, Record* record, Field field, const V& value,
           Effect effect = Effect::outdatesBaseline) {
    corridor.assertReadEnabled();
    if (!record) return false;
    auto& stored = std::invoke(field, *record);
    if (stored == value) return true;
    if (effect == Effect::none)
        corridor.recordChange(code, at);
    else
        corridor.imp().recordSettings(code, at);
    stored = value;
    if (effect == Effect::outdatesBaseline) corridor.imp().structureChanged(at.baseline);
    if (effect == Effect::outdatesRegion) corridor.imp().regionChanged(at.baseline, at.region);
    return true;
}
