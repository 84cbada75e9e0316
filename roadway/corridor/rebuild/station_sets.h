// Sets of stations while they are collected.
#pragma once

#include "roadway/common/station_range.h"

#include <set>

/// Of stations that lie within corridorTolerance only the lowest stays.
void keepApart(std::set<double>& stations);
