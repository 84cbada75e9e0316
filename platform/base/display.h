// How the product's entities are drawn.
#pragma once

#include "platform/framework/display.h"

class RvcDbStyle;

/// The parent of all representations of the product's classes.
class RvcDbDispRep : public TesDbDispRep {};

/// Null: the style has no such component, or does not show it here.
const DisplayStyle* shownComponent(const TesStreamCxGi& out, const RvcDbStyle& style, int component, int view);
