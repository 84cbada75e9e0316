// Names that are taken get a number.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

class TakenNames;

/// Whether a name is not free.
using IsNameTaken = std::function<bool(const std::string&)>;

/// The name itself while it is free, else the first free one of "Lane (2)", "Lane (3)" and so on. A number that the
/// name has already is counted on.
std::string numberedName(std::string_view name, const IsNameTaken& isTaken);
/// The same among the objects of a drawing, however many there are.
std::string numberedName(std::string_view name, const TakenNames& taken);
/// The same beside others that are listed. Of thousands with a number it costs one look at each.
std::string numberedName(std::string_view name, const std::vector<std::string_view>& others);

/// The name of a copy: the name itself while it is free, else the first free one of "Road (1)", "Road (2)" and so on.
std::string nameOfCopy(const std::string& name, const TakenNames& taken);
