// How an assembly shows itself: its insertion point and its baselines. Its subassemblies draw themselves.
#pragma once

#include "platform/styles/display.h"
#include "roadway/assembly/assembly.h"

/// One draw of one assembly.
struct RvcDispRepTDataAssembly : TesDispRepTData {
    using Marker = AssemblyMarker;

    RvcDbAssembly* assembly = nullptr;

    /// Gives a drawn piece its marker; 0: the piece cannot be picked.
    int64_t addMarker(const RvcAssemblyBaseline& baseline, Marker::Kind kind) const;
};

/// Draws markers, and an upright line for each baseline, as the style of the assembly says; nothing without one. An
/// assembly that is rotated for display is drawn whole.
class RvcDbViewAssembly : public RvcDbDispRepOf<RvcDbAssembly, RvcDispRepTDataAssembly> {
protected:
    int prepare(RvcDispRepTDataAssembly& data, RvcDbAssembly& assembly) override;
    void drawPrepared(RvcDispRepTDataAssembly& data, RvcDbAssembly& assembly) override;
};

/// Draws flags at the points about which groups of subassemblies can turn, and words where something
/// stands against it. The flags are half as high as a marker of this size.
void drawAxesOfRotation(TesStreamCxGi& out, const RvcDbAssembly& assembly, double markerSize);
