#pragma once

#include "../platform/precompiled.h"

#include <gtest/gtest.h>
