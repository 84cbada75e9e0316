// The patterns on the slopes of a corridor.
#pragma once

class RvcImpCorridor;
class TesStreamCxGi;

/// Each in its own style, where the regions along its upper line are shown.
void drawSlopePatterns(const RvcImpCorridor& corridor, TesStreamCxGi& out);
