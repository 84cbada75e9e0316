#include "roadway/assembly/assembly_drawing.h"

#include "platform/styles/marker_style.h"
#include "roadway/assembly/assembly_style.h"
#include "roadway/common/draw_hooks.h"
#include "roadway/subassembly/subassembly_drawing.h"

namespace {

using Data = RvcDispRepTDataAssembly;
using Marker = Data::Marker;

class BaselineDrawing {
public:
    BaselineDrawing(const Data& data, const RvcDbAssemblyStyle& style)
        : data_(data),
          out_(*data.stream),
          style_(style),
          view_(styleView(out_)) {}

    void drawPoint(const RvcAssemblyBaseline& baseline, Marker::Kind kind, const CxGePoint3d& place) const {
        const auto marker = open<RvcDbMarkerStyle>(style_.markerStyle(kind), Access::read);
        if (!marker || !shownComponent(out_, *marker, 0, view_)) return;
        const TraitsScope ofMarker(out_);
        out_.traits.marker = data_.addMarker(baseline, kind);
        marker->drawMarker(out_, place, marker->markerSize(), view_);
    }

    /// Draws an upright line, and its point unless the line is hidden.
    void drawBaseline(const RvcAssemblyBaseline& baseline, Marker::Kind line, Marker::Kind point,
                      const CxGePoint3d& place) const {
        const auto marker = open<RvcDbMarkerStyle>(style_.markerStyle(line), Access::read);
        const DisplayStyle* display = marker ? shownComponent(out_, *marker, 0, view_) : nullptr;
        if (!display) return;
        {
            const TraitsScope ofLine = out_.pushDisplayStyle(*display);
            const CxGeVector3d up{0, marker->markerSize() / 2, 0};
            out_.traits.marker = data_.addMarker(baseline, line);
            out_.line(place + up, place - up);
        }
        drawPoint(baseline, point, place);
    }

private:
    const Data& data_;
    TesStreamCxGi& out_;
    const RvcDbAssemblyStyle& style_;
    const int view_;
};

void drawBaselines(const Data& data, const RvcDbAssemblyStyle& style) {
    const BaselineDrawing drawing(data, style);
    const RvcAssemblyData& structure = data.assembly->getAssemblyData();
    const RvcAssemblyBaseline& main = structure.getMainBaseline();
    const auto shiftOf = [](const RvcAssemblyBaseline& baseline) {
        return CxGeVector3d{baseline.offset, baseline.elevation, 0};
    };
    const CxGePoint3d origin = data.assembly->location(), mainPlace = origin + shiftOf(main);
    drawing.drawPoint(main, Marker::origin, origin);
    drawing.drawBaseline(main, Marker::mainLine, Marker::mainPoint, mainPlace);
    for (const RvcAssemblyBaseline& further : structure.offsetBaselines())
        drawing.drawBaseline(further, Marker::offsetLine, Marker::offsetPoint, mainPlace + shiftOf(further));
}

/// Draws the subassemblies. A pick there finds the assembly, which knows nothing of their pieces.
void drawSubassemblies(TesStreamCxGi& out, const RvcDbAssembly& assembly) {
    CxDbEntity* drawn = out.entity();
    for (const CxDbObjectId id : assembly.getSubassemblyIdsByGroup()) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        RvcDbViewSubassembly view;
        RvcDispRepTDataSubassembly data;
        out.setEntity(subassembly.get());
        if (view.prepareDrawData(out, data) != view.ready) continue;
        data.viewKey = noViewKey;
        view.draw(out, data);
    }
    out.setEntity(drawn);
}

} // namespace

int64_t RvcDispRepTDataAssembly::addMarker(const RvcAssemblyBaseline& baseline, Marker::Kind kind) const {
    RvcImpAssembly& drawn = assembly->imp();
    if (!drawn.inWorkingModelSpace(stream->viewKey(), stream->suppressMarkers())) return 0;
    return drawn.markers.add(stream->viewKey(),
                             {baseline, kind == Marker::offsetLine || kind == Marker::offsetPoint, kind});
}

int RvcDbViewAssembly::prepare(Data& data, RvcDbAssembly& assembly) {
    data.assembly = &assembly;
    return assembly.isDrawable() ? ready : notShown;
}

void RvcDbViewAssembly::drawPrepared(Data& data, RvcDbAssembly& assembly) {
    TesStreamCxGi& stream = *data.stream;
    const bool isRotated = assembly.isRotatedForDisplay();
    const TransformScope rotated(stream, isRotated ? rotationForDisplay() : CxGeMatrix3d());
    if (const auto style = open<RvcDbAssemblyStyle>(assembly.styleId(), Access::read)) {
        drawBaselines(data, *style);
        const auto mainLine = open<RvcDbMarkerStyle>(style->markerStyle(Marker::mainLine), Access::read);
        drawAxesOfRotation(stream, assembly, mainLine ? mainLine->markerSize() : 10);
    }
    assemblyDrawHooks().call(assembly, stream);
    if (isRotated) drawSubassemblies(stream, assembly);
}
