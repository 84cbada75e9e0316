// Regions of a junction that have gone with their assemblies.
#pragma once

struct RvcIxCorridorRegionData;
class RvcDbCorridor;

/// Has the regions of a junction back while it lives whose assemblies are erased: they follow the junction like all
/// others. They go again afterwards unless they have got another assembly, and with them those that were made
/// meanwhile. In a corridor that is erased itself, baselines whose lines have come back are back for good.
class RegionsTakenBack {
public:
    RegionsTakenBack(RvcDbCorridor& corridor, const RvcIxCorridorRegionData& regions);
    ~RegionsTakenBack();
    RegionsTakenBack(const RegionsTakenBack&) = delete;
    RegionsTakenBack& operator=(const RegionsTakenBack&) = delete;

private:
    RvcDbCorridor& corridor_;
};
