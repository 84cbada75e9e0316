// How feature lines that follow a corridor show themselves: in plan, and in profile and section views where their style
// has a look for these.
#pragma once

#include "platform/styles/display.h"
#include "roadway/corridor/features/automatic_feature_line.h"

/// Draws the line in one kind of view, as all feature lines are drawn.
template <ViewKind kind, class Data>
class AutomaticLineDrawing : public RvcDbDispRepOf<RvcDbAutoCorridorFeatureLine, Data> {
public:
    ViewKind viewKind() const override { return kind; }

protected:
    void drawPrepared(Data& data, RvcDbAutoCorridorFeatureLine& line) override {
        if (line.imp().prepareDraw(*data.stream) >= 2) line.imp().draw(*data.stream, kind);
    }
};

struct RvcDispRepTDataAutoCorridorFeatureLine : TesDispRepTData {};
struct RvcDispRepTDataAutoCorridorFeatureLineProfile : TesDispRepTData {};
struct RvcDispRepTDataAutoCorridorFeatureLineSection : TesDispRepTData {};

class RvcDbDispRepAutoCorridorFeatureLine
    : public AutomaticLineDrawing<ViewKind::plan, RvcDispRepTDataAutoCorridorFeatureLine> {};
class RvcDbDispRepAutoCorridorFeatureLineProfile
    : public AutomaticLineDrawing<ViewKind::profile, RvcDispRepTDataAutoCorridorFeatureLineProfile> {};
class RvcDbDispRepAutoCorridorFeatureLineSection
    : public AutomaticLineDrawing<ViewKind::section, RvcDispRepTDataAutoCorridorFeatureLineSection> {};
