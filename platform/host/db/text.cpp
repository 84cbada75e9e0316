/*
 * Wraps and measures text by counting characters instead of asking a font. The wrapped lines are
 * worked out anew at each call: width and height are counted from them, the corners are built from
 * both, and the extents come from the corners. Nothing is cached, so new words or sizes take
 * effect at once.
 */
#include "platform/host/db/text.h"

#include "platform/common/unicode.h"
#include "platform/host/db/database.h"
#include "platform/host/gi/draw_context.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double characterWidth = 0.7, lineDistance = 5.0 / 3; // of the height

} // namespace

std::vector<std::string> CxDbMText::lines() const {
    std::vector<std::string> result;
    // A width of 1.4 at height 0.2 holds 1.4 / (0.7 * 0.2) = 10 characters; the tiny addition
    // keeps rounding from wrapping a line that just fits.
    const double most = width > 0 ? width / (characterWidth * textHeight) + 1e-9 : std::numeric_limits<double>::max();
    std::string_view rest = contents;
    while (!rest.empty()) {
        const size_t end = std::min(rest.find('\n'), rest.size());
        std::string_view line = rest.substr(0, end);
        while (double(characterCount(line)) > most) {
            // The line is cut behind the last word that fits, or behind the first one when none does.
            size_t cut = line.find(' ');
            for (size_t next = cut; next < line.size() && double(characterCount(line.substr(0, next))) <= most;
                 next = line.find(' ', next + 1))
                cut = next;
            if (cut == line.npos) break;
            result.emplace_back(line.substr(0, cut));
            // The space at the cut goes to neither line: with room for 5 characters, "aa bb cc"
            // becomes "aa bb" and "cc".
            line.remove_prefix(cut + 1);
        }
        result.emplace_back(line);
        // The newline goes with the line it ends, so "a\n" is one line, not two. The last line may
        // have none, hence the limit.
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return result;
}

double CxDbMText::actualWidth() const {
    size_t longest = 0;
    for (const auto& line : lines())
        longest = std::max(longest, characterCount(line));
    return characterWidth * textHeight * double(longest);
}

double CxDbMText::actualHeight() const {
    const size_t count = lines().size();
    return count == 0 ? 0 : textHeight * (1 + lineDistance * double(count - 1));
}

CxGePoint3dArray CxDbMText::corners(double margin) const {
    const int place = std::clamp(attachment, 1, 9) - 1;
    const double across = actualWidth(), up = actualHeight();
    // The lower left corner relative to the location. Attachment 1 gives left 0 and bottom -up, so
    // the text hangs below the location; 5 gives place 4 and half the size both ways.
    const double left = -across * (place % 3) / 2, bottom = -up * (2 - place / 3) / 2;
    const CxGeVector3d x{std::cos(rotation), std::sin(rotation), 0}, y = x.perpVector();
    const auto at = [&](double along, double above) { return location + x * along + y * above; };
    return {at(left - margin, bottom - margin), at(left + across + margin, bottom - margin),
            at(left + across + margin, bottom + up + margin), at(left - margin, bottom + up + margin)};
}

void CxDbMText::setDatabaseDefaults(CxDbDatabase* drawing) {
    CxDbEntity::setDatabaseDefaults(drawing);
    if (!drawing) drawing = database() ? database() : CxDbDatabase::working();
    if (drawing && textStyle.isNull()) textStyle = drawing->currentTextStyle();
}

bool CxDbMText::subWorldDraw(CxGiWorldDraw& out) {
    out.text(*this);
    return true;
}

Crvx::ErrorStatus CxDbMText::subGetGeomExtents(CxDbExtents& extents) const {
    if (contents.empty()) return Crvx::eNoExtents;
    for (const auto& corner : corners())
        extents.addPoint(corner);
    return Crvx::eOk;
}

Crvx::ErrorStatus CxDbMText::subGetOsnapPoints(const SnapRequest& request, CxGePoint3dArray& points) const {
    if (request.mode == SnapRequest::node) points.push_back(location);
    return Crvx::eOk;
}

Crvx::ErrorStatus CxDbMText::subTransformBy(const CxGeMatrix3d& transform) {
    // Refused before write access is asked for, so a refusal changes nothing.
    if (!transform.isUniformOrthogonal()) return Crvx::eNotUniform;
    assertWriteEnabled();
    // Taken before the rotation is overwritten. As the transform is uniform, the length of this
    // unit vector afterwards is the scale for height and width.
    const CxGeVector3d along = transform * CxGeVector3d{std::cos(rotation), std::sin(rotation), 0};
    location.transformBy(transform);
    rotation = along.inPlan().angle();
    textHeight *= along.length();
    width *= along.length();
    return Crvx::eOk;
}

void CxDbMText::fields(FieldList& file) {
    CxDbEntity::fields(file);
    file.value(contents);
    file.value(location);
    file.value(textHeight);
    file.value(width);
    file.value(rotation);
    file.valueAs<uint8_t>(attachment);
    file.hardPointer(textStyle);
    file.value(backgroundFill);
    file.value(backgroundScale);
}
