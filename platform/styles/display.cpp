#include "platform/styles/display.h"

#include "platform/styles/style.h"

int styleView(const TesStreamCxGi& out) { return out.isPlanView() ? StyleView::plan : StyleView::model; }

const DisplayStyle* shownComponent(const TesStreamCxGi& out, const RvcDbStyle& style, int component, int view) {
    const DisplayStyle* display = style.displayComponent(component, view);
    return display && out.isDisplayStyleVisible(*display) ? display : nullptr;
}
