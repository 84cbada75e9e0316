// How a subassembly shows itself: the cross-section of its last layout run, laid flat into the drawing.
#pragma once

#include "platform/styles/display.h"
#include "roadway/subassembly/subassembly.h"

/// One draw of one subassembly.
struct RvcDispRepTDataSubassembly : TesDispRepTData {
    using Marker = SubassemblyMarker;

    RvcDbSubassembly* subassembly = nullptr;
    int64_t viewKey = noViewKey; // for which its pieces can be picked

    /// Gives a drawn piece its marker; 0: the piece cannot be picked.
    int64_t addMarker(Marker::Kind kind, uint32_t index = noIndex, bool isDefaultLoop = false) const;
};

/// Draws shapes below points below links, in the styles of their codes. Red circles stand for a subassembly without
/// geometry; they are struck out when its code has failed.
class RvcDbViewSubassembly : public RvcDbDispRepOf<RvcDbSubassembly, RvcDispRepTDataSubassembly> {
protected:
    int prepare(RvcDispRepTDataSubassembly& data, RvcDbSubassembly& subassembly) override;
    void drawPrepared(RvcDispRepTDataSubassembly& data, RvcDbSubassembly& subassembly) override;
};

/// Gives the rotation from the flat drawing to the slanting one of entities that are rotated for display.
CxGeMatrix3d rotationForDisplay();

// Draws a small circle in the colour of the stream
void drawSchemeCircle(TesStreamCxGi& out, const CxGePoint3d& centre);
/// Draws the default loop at its offset from a place, as a point that can be picked.
void drawDefaultLoop(const RvcDispRepTDataSubassembly& data, const CxGePoint3d& from);
/// Draws what a subassembly does in a corridor and a layout cannot show, as an annotation at this point.
void drawLayoutScheme(const RvcDispRepTDataSubassembly& data, const CxGePoint3d& at);
