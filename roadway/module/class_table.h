// The runtime classes of the module: one row a class.
#pragma once

#include "platform/host/rx/object.h"

#include <span>

/// The classes that the module has today; the framework registers them when the module is loaded. The table has a row
/// for all that it will have: a class that lands gives its factory there, in place of `toCome`.
std::span<const ClassRecord> roadwayClasses();
