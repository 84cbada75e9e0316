#include "platform/labels/text_note.h"

#include "platform/framework/display.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/host/db/text.h"
#include "platform/settings/units.h"

static CxDbObjectId standardStyle(const CxDbDatabase* drawing) {
    if (!drawing) return {};
    const auto styles = open<ObjectDictionary>(drawing->textStyles(), Access::read);
    return styles ? styles->find(standardTextStyle) : CxDbObjectId();
}

void TesTextItem::draw(TesStreamCxGi& out) const {
    constexpr int lowerLeft = 7;
    CxDbMText drawn;
    drawn.contents = text;
    drawn.location = position;
    drawn.textHeight = height > 0 ? height : plotSize(out.database(), 5, 0.2);
    drawn.attachment = lowerLeft;
    drawn.textStyle = textStyle.isNull() ? standardStyle(out.database()) : textStyle;
    out.text(drawn);
}
