// The corridor along the sample road, not yet built.
#pragma once

#include "sample/road.h"

class RvcDbCorridor;

struct SampleCorridor {
    SampleRoad road;
    CxDbObjectId corridor, countryAssembly, villageAssembly;
    CxDbObjectId countryLane, villageLane; // those on the right
};

/// Makes a corridor with two lanes of 3.5, falling by 2.5 % to both sides. Up to station 360 open country: shoulders,
/// ditches in the cut, and slopes of 1 : 2 to the ground. Behind it a village street: gutters, curbs and sidewalks.
///
/// On the right the country lane widens to 4 between stations 60 and 120 and narrows again from 300 on, and the village
/// lane widens to a bus bay of 6.5 between 420 and 450, which it reaches over 20 on either side. A cycle path runs on
/// an alignment of its own, 14 to the left of the street.
///
/// The corridor has two surfaces, as wide as the works: the finished road, whose edges run along its feature lines, and
/// the formation under its pavement.
SampleCorridor addSampleCorridor(CxDbDatabase& drawing, const SamplePlace& place = {});

/// Gives the ground to every subassembly of a region: slopes end there, and ditches are only in a cut.
void aimAtGround(RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, CxDbObjectId ground);

/// Makes an assembly of the cycle path alone, for where it runs on beside a road of another corridor.
CxDbObjectId addCyclePathAssembly(CxDbDatabase& drawing);
