#pragma once

#include "platform/host/db/object.h"

/// Stands in for the roadway state: takes what the code has to say.
struct Report : CxDbObject {
    std::string text;
};
