// How the sample road looks in pictures.
#pragma once

struct SampleCorridor;
class CxDbDatabase;

/// Asphalt, kerbs and paths in greys, ditches and slopes green; edges of the carriageway white, the ends of cuts red
/// and those of fills green. In models each has its material, and the ground is left out, which would hide the cuts.
void styleSample(CxDbDatabase& drawing, const SampleCorridor& sample);
