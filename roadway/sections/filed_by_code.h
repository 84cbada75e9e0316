// How corridors file what they keep by point or link code.
#pragma once

#include "platform/host/db/field_list.h"
#include "roadway/sections/code_names.h"

#include <functional>
#include <map>
#include <string>

/// Files values by code; `fileValue` writes or reads one. Of names that mean the same in here the first one counts.
template <class V, class FileValue>
void fileByCode(FieldList& file, std::map<std::string, V, std::less<>>& values, FileValue fileValue) {
    const uint32_t count = file.count(values.size());
    if (!file.reading()) {
        for (auto& [code, value] : values) {
            fileCodeName(file, code);
            fileValue(value);
        }
        return;
    }
    values.clear();
    for (uint32_t i = 0; i < count && file; ++i) {
        std::string code;
        fileCodeName(file, code);
        V value{};
        fileValue(value);
        values.try_emplace(std::move(code), std::move(value));
    }
}
