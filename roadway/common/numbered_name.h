// Names that are taken get a number.
#pragma once

#include "platform/framework/name_index.h"

#include <functional>
#include <string>
#include <string_view>

/// The name itself while it is free, else the first free one of "Lane (2)", "Lane (3)" and so on. A number that the
/// name has already is counted on.
std::string numberedName(std::string_view name, const std::function<bool(const std::string&)>& isTaken);
std::string numberedName(std::string_view name, const NameIndex& taken);

/// The name of a copy: the name itself while it is free, else the first free one of "Road (1)", "Road (2)" and so on.
std::string nameOfCopy(const std::string& name, const NameIndex& taken);
