// What a user sees who lists an object.
#pragma once

#include "platform/framework/resource_texts.h"

/// The lines of such lists, each with one value.
namespace listed {
constexpr std::string_view module = "RvcLand130";
inline constexpr ResourceText assembly{1255, module}, macro{1262, module}, style{1263, module}, name{1265, module},
    comObject{1268, module}, codeSetStyle{1286, module}, description{1292, module}, dotNetClass{1293, module},
    localName{1295, module}, station{1296, module};
} // namespace listed
void listLine(const ResourceText& text, const std::string& value);
