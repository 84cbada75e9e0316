#include "platform/host/db/attached_drawing.h"

#include "platform/files/files.h"
#include "platform/host/db/block_reference.h"
#include "platform/host/db/database.h"

namespace {

bool isSameFile(const RvcFilename& a, const RvcFilename& b) {
    std::error_code missing;
    return std::filesystem::equivalent(a.local(), b.local(), missing);
}

} // namespace

AttachedDrawing::AttachedDrawing(RvcFilename path) : path_(std::move(path)) {}
AttachedDrawing::~AttachedDrawing() = default;

RvcFilename findNamedFile(const CxDbDatabase& drawing, const RvcFilename& path) {
    const RvcFilename folder = RvcFilename(drawing.fileName()).folder();
    for (const RvcFilename& place : {path, folder / path.text(), folder / path.name()})
        if (RvcWin32Utils::fileExists(place)) return place;

    constexpr std::string_view separators = "\\/";
    const std::string& text = path.text();
    for (RvcFilename above = folder.folder(); above != above.folder(); above = above.folder())
        for (size_t cut = text.find_first_of(separators); cut < text.find_last_of(separators);
             cut = text.find_first_of(separators, cut + 1))
            if (const RvcFilename place = above / text.substr(cut); RvcWin32Utils::fileExists(place)) return place;
    return {};
}

std::unique_ptr<CxDbDatabase> AttachedDrawing::read() const {
    const RvcFilename place = findNamedFile(*database(), path_);
    if (place.empty()) return nullptr;
    for (const CxDbDatabase* holder = database(); holder; holder = holder->attachedBy().database())
        if (isSameFile(holder->fileName(), place)) return nullptr;
    return CxDbDatabase::readAttached(place.text(), objectId());
}

CxDbDatabase* AttachedDrawing::xrefDatabase() const {
    if (isUnloaded_ || isErased() || !database()) return nullptr;
    if (!std::exchange(isRead_, true)) drawing_ = read();
    return drawing_.get();
}

XrefStatus AttachedDrawing::xrefStatus() const {
    return isUnloaded_ ? XrefStatus::notLoaded : xrefDatabase() ? XrefStatus::resolved : XrefStatus::fileMissing;
}

Opened<CxDbBlockTableRecord> AttachedDrawing::content() const {
    const CxDbDatabase* drawing = xrefDatabase();
    return open<CxDbBlockTableRecord>(drawing ? drawing->modelSpace() : CxDbObjectId(), Access::read);
}

CxDbObjectIdArray AttachedDrawing::entities() const {
    const auto space = content();
    return space ? space->entities() : CxDbObjectIdArray();
}

CxDbObjectIdArray AttachedDrawing::drawOrder() const {
    const auto space = content();
    return space ? space->drawOrder() : CxDbObjectIdArray();
}

void AttachedDrawing::forget() {
    drawing_.reset();
    isRead_ = false;
}

void AttachedDrawing::setUnloaded(bool unloaded) {
    if (unloaded != isUnloaded_) assertWriteEnabled();
    isUnloaded_ = unloaded;
    forget();
    setModified();
    for (const CxDbObjectId id : references())
        if (const auto reference = open<BlockReference>(id, Access::read)) {
            reference->recordGraphicsModified();
            reference->setModified();
        }
}

Crvx::ErrorStatus AttachedDrawing::subErase(bool erasing) {
    if (erasing) forget();
    return CxDbBlockTableRecord::subErase(erasing);
}

void AttachedDrawing::fields(FieldList& file) {
    CxDbBlockTableRecord::fields(file);
    file.value(path_);
    file.value(isUnloaded_);
}

CxDbObjectId attachDrawing(CxDbDatabase& drawing, const RvcFilename& path) {
    const auto blocks = open<ObjectDictionary>(drawing.blocks(), Access::write);
    return blocks->set(blocks->freeName(path.title()), std::make_unique<AttachedDrawing>(path))->objectId();
}

Crvx::ErrorStatus unloadDrawing(CxDbObjectId block) {
    const auto attached = open<AttachedDrawing>(block, Access::write);
    if (attached) attached->setUnloaded(true);
    return attached.status();
}

Crvx::ErrorStatus reloadDrawing(CxDbObjectId block) {
    const auto attached = open<AttachedDrawing>(block, Access::write);
    if (attached) attached->setUnloaded(false);
    return attached.status();
}

Crvx::ErrorStatus detachDrawing(CxDbObjectId block) {
    const auto attached = open<AttachedDrawing>(block, Access::write);
    if (!attached) return attached.status();
    for (const CxDbObjectId reference : attached->references())
        open<BlockReference>(reference, Access::write)->erase();
    return attached->erase();
}

CxDbObjectIdArray attachedDrawings(CxDbDatabase& drawing) {
    CxDbObjectIdArray blocks = objectsOf<AttachedDrawing>(&drawing);
    std::erase_if(blocks, [](CxDbObjectId id) { return !open<AttachedDrawing>(id, Access::read)->xrefDatabase(); });
    return blocks;
}
