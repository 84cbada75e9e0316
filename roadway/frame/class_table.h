// The runtime classes of the module: one row a class.
#pragma once

#include "platform/host/rx/object.h"

#include <span>
#include <string_view>
#include <vector>

/// The classes that the module has today; the framework registers them when the module is loaded.
std::span<const ClassRecord> roadwayClasses();

/// Names of the classes that are still to be built. They have their row already: a class that lands gives its factory
/// there, in place of `toCome`.
std::vector<std::string_view> classesToCome();
