#include "platform/host/db/entity.h"

#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

/// The colours by number: 24 hues in ten shades between the named colours and the greys.
std::array<uint32_t, 256> makeColours() {
    const auto pack = [](double r, double g, double b) {
        const auto part = [](double value) { return static_cast<uint32_t>(std::lround(value * 255)); };
        return part(r) << 16 | part(g) << 8 | part(b);
    };
    std::array<uint32_t, 256> colours{0xFFFFFF, 0xFF0000, 0xFFFF00, 0x00FF00, 0x00FFFF,
                                      0x0000FF, 0xFF00FF, 0xFFFFFF, 0x808080, 0xC0C0C0};
    for (int i = 10; i < 250; ++i) {
        const double hue = (i - 10) / 10 * 15 / 60.0, value = 1.0 - 0.2 * (i % 10 / 2), pale = i % 2 ? 0.5 : 0;
        const auto channel = [&](double shift) {
            const double distance = std::abs(std::remainder(hue - shift, 6)); // full within one sixth of the circle
            return value * (pale + (1 - pale) * std::clamp(2 - distance, 0.0, 1.0));
        };
        colours[i] = pack(channel(0), channel(2), channel(4));
    }
    for (int i = 250; i < 256; ++i)
        colours[i] = pack(0.2 + 0.16 * (i - 250), 0.2 + 0.16 * (i - 250), 0.2 + 0.16 * (i - 250));
    return colours;
}

const std::array<uint32_t, 256>& colours() {
    static const auto table = makeColours();
    return table;
}

} // namespace

CxCmColor CxCmColor::index(int index) {
    CxCmColor color;
    color.value_ = std::clamp(index, 0, 256);
    return color;
}

CxCmColor CxCmColor::rgb(uint32_t rgb) {
    CxCmColor color;
    color.isRgb_ = true;
    color.value_ = rgb & 0xFFFFFF;
    return color;
}

int CxCmColor::colorIndex() const {
    if (!isRgb_) return static_cast<int>(value_);
    const auto distance = [this](uint32_t other) {
        int sum = 0;
        for (const int shift : {0, 8, 16}) {
            const int part = static_cast<int>(value_ >> shift & 255) - static_cast<int>(other >> shift & 255);
            sum += part * part;
        }
        return sum;
    };
    const auto nearest = std::ranges::min_element(colours().begin() + 1, colours().end(), {}, distance);
    return static_cast<int>(nearest - colours().begin());
}

uint32_t CxCmColor::rgb() const { return isRgb_ ? value_ : colours()[isByLayer() ? 0 : value_]; }

void CxCmColor::fields(FieldList& file) {
    file.value(isRgb_);
    file.value(value_);
    if (file.reading()) *this = isRgb_ ? rgb(value_) : index(static_cast<int>(std::min(value_, byLayer)));
}

void CxDbEntity::setDatabaseDefaults(CxDbDatabase* drawing) {
    if (!drawing) drawing = database() ? database() : CxDbDatabase::working();
    if (!drawing) return;
    if (layer_.isNull()) layer_ = drawing->currentLayer();
    if (linetype_.isNull())
        if (auto linetypes = open<ObjectDictionary>(drawing->linetypes(), Access::read))
            linetype_ = linetypes->find("ByLayer");
}

Crvx::ErrorStatus CxDbEntity::setLayer(std::string_view name) {
    CxDbDatabase* drawing = database() ? database() : CxDbDatabase::working();
    if (!drawing) return Crvx::eNoDatabase;
    auto layers = open<ObjectDictionary>(drawing->layers(), Access::read);
    return layers ? setLayer(layers->find(name)) : layers.status();
}

Crvx::ErrorStatus CxDbEntity::setLayer(CxDbObjectId layer) {
    if (!layer.isAlive() || !layer.runtimeClass()->derivesFrom(desc<LayerRecord>())) return Crvx::eNotFound;
    if (database() && database() != layer.database()) return Crvx::eNotFound;
    assertLookWriteEnabled();
    layer_ = layer;
    return Crvx::eOk;
}

void CxDbEntity::setColor(const CxCmColor& color) {
    assertLookWriteEnabled();
    color_ = color;
}

void CxDbEntity::setLinetype(CxDbObjectId linetype) {
    assertLookWriteEnabled();
    linetype_ = linetype;
}

void CxDbEntity::setLinetypeScale(double scale) {
    assertLookWriteEnabled();
    linetypeScale_ = scale;
}

void CxDbEntity::setLineweight(int32_t lineweight) {
    assertLookWriteEnabled();
    lineweight_ = lineweight;
}

void CxDbEntity::setVisible(bool visible) {
    assertLookWriteEnabled();
    visible_ = visible;
}

std::optional<CxDbExtents> CxDbEntity::getGeomExtents() const {
    CxDbExtents extents;
    if (subGetGeomExtents(extents) || extents.isEmpty()) return std::nullopt;
    return extents;
}

Crvx::ErrorStatus CxDbEntity::subGetGeomExtents(CxDbExtents&) const { return Crvx::eNoExtents; }

CxDbEntity::Crossings CxDbEntity::subIntersectWith(const CxDbEntity&, Extend, const std::optional<Plane>&, int64_t,
                                                   int64_t) const {
    return {Crvx::eInvalidInput, {}};
}

Crvx::ErrorStatus CxDbEntity::subTransformBy(const CxGeMatrix3d&) { return Crvx::eNotImplemented; }
Crvx::ErrorStatus CxDbEntity::subExplode(std::vector<std::unique_ptr<CxDbEntity>>&) const {
    return Crvx::eNotImplemented;
}
Crvx::ErrorStatus CxDbEntity::subGetOsnapPoints(const SnapRequest&, CxGePoint3dArray&) const {
    return Crvx::eNotImplemented;
}
Crvx::ErrorStatus CxDbEntity::subGetGripPoints(const GripRequest&, std::vector<Grip>&) const {
    return Crvx::eInvalidInput;
}
Crvx::ErrorStatus CxDbEntity::subGetGripPointsAtSubentPath(const CxDbFullSubentPath&, const GripRequest&,
                                                           std::vector<Grip>&) const {
    return Crvx::eInvalidInput;
}
Crvx::ErrorStatus CxDbEntity::subMoveGripPointsAt(std::span<const Grip>, const CxGeVector3d&) {
    return Crvx::eNotImplemented;
}
Crvx::ErrorStatus CxDbEntity::subHighlight(const CxDbFullSubentPath&, bool) const { return Crvx::eOk; }
Crvx::ErrorStatus CxDbEntity::subUnhighlight(const CxDbFullSubentPath&, bool) const { return Crvx::eOk; }

void CxDbEntity::fields(FieldList& file) {
    CxDbObject::fields(file);
    file.hardPointer(layer_);
    file.value(color_);
    file.hardPointer(linetype_);
    file.value(linetypeScale_);
    file.value(lineweight_);
    file.value(visible_);
}

Crvx::ErrorStatus CxDbEntity::copyFrom(const CxDbObject& other) {
    const CxDbObjectId layer = layer_;
    const auto status = CxDbObject::copyFrom(other);
    layer_ = layer;
    return status;
}
