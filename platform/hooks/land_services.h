// What stands for the libraries of alignments and surfaces among the services.
#pragma once

#include "platform/host/rx/services.h"

/// Stands for the libraries of alignments and surfaces: service<RvcLandServices>() is there from the start.
class RvcLandServices : public CxRxService {};
