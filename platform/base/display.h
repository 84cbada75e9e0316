// How the product's entities are drawn.
#pragma once

#include "platform/framework/display.h"

/// The parent of all representations of the product's classes.
class RvcDbDispRep : public TesDbDispRep {};
