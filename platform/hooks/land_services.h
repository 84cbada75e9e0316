// What stands for the land library among the services.
#pragma once

#include "platform/host/rx/services.h"

/// Stands for the land library: service<RvcLandServices>() is there from the start.
class RvcLandServices : public CxRxService {};
