// How corridors file what they keep by point or link code.
#pragma once

#include "platform/host/db/field_list.h"
#include "roadway/sections/code_names.h"

#include <map>
#include <string>

/// Files values by code; `fileValue` writes or reads one. Of names that mean the same in here the first one counts.
template <class V, class FileValue>
void fileByCode(FieldList& file, std::map<std::string, V, std::less<>>& values, FileValue fileValue) {
    file.map(values, [&](std::string& code, V& value) {
        fileCodeName(file, code);
        fileValue(value);
    });
}
