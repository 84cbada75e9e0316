// Names that are taken get a number.
#pragma once

#include <functional>
#include <string>
#include <string_view>

class TakenNames;

/// Whether a name is not free.
using IsNameTaken = std::function<bool(const std::string&)>;

/// The name itself while it is free, else the first free one of "Lane (2)", "Lane (3)" and so on. A number that the
/// name has already is counted on.
std::string numberedName(std::string_view name, const IsNameTaken& isTaken);

/// The name of a copy: the name itself while it is free, else the first free one of "Road (1)", "Road (2)" and so on.
std::string nameOfCopy(const std::string& name, const TakenNames& taken);
