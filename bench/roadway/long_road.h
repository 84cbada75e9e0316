// A road with a cross-section every metre.
#pragma once

#include "platform/alignments/alignment.h"
#include "platform/files/environment.h"
#include "platform/files/library_folder.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/module/host_program.h"
#include "roadway/subassembly/subassembly.h"

/// A road with bends of a kilometre between straights, and a region for every kilometre.
struct LongRoad {
    // The members below are complete before this body runs. The order in it matters too: the
    // baseline has to exist before its profile and regions are set, and the subassemblies are
    // created after the folder is set in the environment.
    explicit LongRoad(int kilometres, int lanes = 10) : length(1000.0 * kilometres) {
        RvcWin32Utils::setEnvironment("INSTALL_DIR", libraryFolder().string());
        AlignmentPath path;
        // Every kilometre is 500 m straight and 500 m with a radius of 1000 m. The sign of the
        // curvature changes from one kilometre to the next, so the turns of 0.5 radians cancel out
        // in pairs.
        for (int i = 0; i < kilometres; ++i)
            for (const double curvature : {0.0, i % 2 ? 0.001 : -0.001})
                path.elements.push_back({500, curvature, curvature});
        const CxDbObjectId alignment = drawing.add(std::make_unique<RvcDbAlignment>(path))->objectId();
        // The road climbs from 10 to 60 at half its length and falls to 20 at its end, whatever
        // the number of kilometres.
        const std::vector<ProfilePoint> points{{0, 10}, {500.0 * kilometres, 60, 200}, {1000.0 * kilometres, 20}};
        const CxDbObjectId profile = drawing.add(std::make_unique<RvcDbVAlignment>(alignment, points))->objectId();

        RvcRegionFrequency frequency;
        frequency.tangentFrequency = frequency.curveFrequency = 1;
        frequency.frequencyOptions = StationKind::arcIncrements;
        corridor->addBaseline(alignment);
        corridor->setBaselineProfile(0, profile);
        setRegions(kilometres, addAssembly(lanes), frequency);
    }

    /// Divides the road into regions of the same length, in place of those that it has.
    void setRegions(int count, CxDbObjectId assembly, const RvcRegionFrequency& frequency) {
        // Deletes the first region until none is left, as the others move up after each deletion.
        while (corridor->regionCount(0) > 0)
            corridor->deleteRegion(0, 0);
        // The end of a region and the start of the next come from the same expression, so they
        // meet without a gap: with 10,000 m and 10 regions, region 3 covers 3000 to 4000. A count
        // of 0 leaves the baseline without regions.
        for (int i = 0; i < count; ++i)
            corridor->insertRegionWithRange(0, assembly, frequency, {length * i / count, length * (i + 1) / count});
    }

    CxDbObjectId addAssembly(int lanes) {
        const std::string library = (libraryFolder() / "VTRStockSubassemblies.dll").string();
        RvcAssemblyData structure;
        structure.addGroup("Right");
        constexpr int32_t outerEdge = 1;
        for (int i = 0; i < lanes; ++i) {
            const CxDbObjectId lane = RvcDbSubassembly::createInDatabase("Subassembly.Lane", library, "", "", &drawing);
            // Only the first lane belongs to the group directly. Each later one is attached to
            // point 1 of the lane added last, so the lanes lie side by side and do not cover each
            // other.
            if (i == 0)
                structure.addSubassembly(lane, "Right");
            else
                structure.attachSubassembly(lane, structure.getSubassemblyIds().back(),
                                            RvcAssemblyData::AttachTo::givenPoint, outerEdge);
        }
        const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
        assembly->setAssemblyData(structure);
        return assembly->objectId();
    }

    const double length;
    const LoadedModule module;
    CxDbDatabase drawing;
    // Holds a pointer to the drawing, so it is declared after it and goes before it. The same
    // holds for the opened corridor below.
    const WorkingDatabase working{&drawing};
    Opened<RvcDbCorridor> corridor = drawing.add(std::make_unique<RvcDbCorridor>());
};
