#pragma once

#include "platform/host/rx/object.h"

#include <span>

/// The classes that are registered from the start.
std::span<const ClassRecord> hostClasses();
