// The runtime classes of the module: one row a class.
#pragma once

#include "platform/host/rx/object.h"

#include <span>

/// The classes that the framework registers when the module is loaded.
std::span<const ClassRecord> roadwayClasses();
