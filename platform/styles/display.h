// How the product's entities are drawn.
#pragma once

#include "platform/framework/display.h"

class RvcDbStyle;

/// The parent of all representations of the product's classes.
class RvcDbDispRep : public TesDbDispRep {};

/// Draws entities of the class `Drawn`, and of those that derive from it and have no representation of their own. A
/// `Data` belongs to each draw.
template <class Drawn, class Data = TesDispRepTData> class RvcDbDispRepOf : public RvcDbDispRep {
public:
    CxRxClass* drawnClass() const override { return desc<Drawn>(); }
    CxRxClass* dataClass() const override { return desc<Data>(); }
    int prepareDrawData(TesStreamCxGi& stream, TesDispRepTData& data) override {
        const int status = RvcDbDispRep::prepareDrawData(stream, data);
        return status == ready ? prepare(static_cast<Data&>(data), static_cast<Drawn&>(*data.entity)) : status;
    }
    bool draw(TesStreamCxGi&, TesDispRepTData& data) override {
        drawPrepared(static_cast<Data&>(data), static_cast<Drawn&>(*data.entity));
        return true;
    }

protected:
    /// Fills in what `Data` adds. Gives a `Preparation`.
    virtual int prepare(Data&, Drawn&) { return ready; }
    virtual void drawPrepared(Data& data, Drawn& entity) = 0;
};

/// The view whose components of styles count in this picture: that of plans or that of models, see StyleView.
int styleView(const TesStreamCxGi& out);

/// The style's component as it is displayed; null: the style has none, or does not show it here.
const DisplayStyle* shownComponent(const TesStreamCxGi& out, const RvcDbStyle& style, int component, int view);
