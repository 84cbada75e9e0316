#include "platform/host/db/attached_drawing.h"

#include "platform/files/files.h"
#include "platform/host/db/block_reference.h"
#include "platform/host/db/database.h"

#include <map>
#include <set>

namespace {

/// The path by which a file is known, whatever links lead to it, and when it was written. Empty: there is no file.
using FileState = std::pair<std::filesystem::path, uint64_t>;
/// The files that a drawing shows; null: one that is missing or damaged.
using ShownFiles = std::map<FileState, std::unique_ptr<CxDbDatabase>>;

ShownFiles& shownFiles(CxDbDatabase& drawing) {
    std::shared_ptr<void>& kept = drawing.outermost().dataOf(typeid(ShownFiles));
    if (!kept) kept = std::make_shared<ShownFiles>();
    return *static_cast<ShownFiles*>(kept.get());
}

FileState stateOf(const RvcFilename& file) {
    std::error_code missing;
    if (file.empty()) return {};
    return {std::filesystem::canonical(file.local(), missing), RvcWin32Utils::lastWriteTime(file)};
}

} // namespace

AttachedDrawing::AttachedDrawing(RvcFilename path) : path_(std::move(path)) {}
AttachedDrawing::~AttachedDrawing() = default;

RvcFilename findNamedFile(const CxDbDatabase& drawing, const RvcFilename& path,
                          const std::function<bool(const RvcFilename&)>& isMeant) {
    if (path.hasRoot() && RvcWin32Utils::fileExists(path)) return path;
    const auto isThere = [&](const RvcFilename& place) {
        return RvcWin32Utils::fileExists(place) && (!isMeant || isMeant(place));
    };
    const RvcFilename folder = RvcFilename(drawing.fileName()).folder();
    for (const RvcFilename& place : {folder / path.text(), folder / path.name()})
        if (isThere(place)) return place;

    constexpr std::string_view separators = "\\/";
    const std::string& text = path.text();
    for (RvcFilename above = folder.folder(); above != above.folder(); above = above.folder())
        for (size_t cut = text.find_first_of(separators); cut < text.find_last_of(separators);
             cut = text.find_first_of(separators, cut + 1))
            if (const RvcFilename place = above / text.substr(cut); isThere(place)) return place;
    return {};
}

RvcFilename AttachedDrawing::find() const {
    const RvcFilename file = findNamedFile(*database(), path_);
    return RvcWin32Utils::isSameFile(database()->outermost().fileName(), file) ? RvcFilename() : file;
}

CxDbDatabase* AttachedDrawing::xrefDatabase() const {
    if (isUnloaded_ || isErased() || !database()) return nullptr;
    ShownFiles& files = shownFiles(*database());
    if (!shown_ || !files.contains(*shown_)) {
        const RvcFilename file = find();
        shown_ = stateOf(file);
        if (const auto [known, isNew] = files.try_emplace(*shown_); isNew)
            known->second = CxDbDatabase::readAttached(file.text(), &database()->outermost());
    }
    return files[*shown_].get();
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

void AttachedDrawing::closeUnshown(CxDbDatabase& drawing) {
    ShownFiles& files = shownFiles(drawing);
    std::set<FileState> shown;
    std::vector<CxDbDatabase*> next{&drawing};
    while (!next.empty()) {
        CxDbDatabase& each = *next.back();
        next.pop_back();
        for (const CxDbObjectId id : objectsOf<AttachedDrawing>(&each)) {
            const auto& state = static_cast<const AttachedDrawing*>(objectBehind(id))->shown_;
            const auto file = state ? files.find(*state) : files.end();
            if (file != files.end() && shown.insert(*state).second && file->second) next.push_back(file->second.get());
        }
    }
    std::erase_if(files, [&](const auto& file) { return !shown.contains(file.first); });
}

void AttachedDrawing::setUnloaded(bool unloaded) {
    if (unloaded != isUnloaded_) assertWriteEnabled();
    isUnloaded_ = unloaded;
    shown_.reset();
    if (!unloaded)
        shownFiles(*database()).erase(stateOf(find())); // files written within a tick of the clock look alike
    closeUnshown(*database());
    setModified();
    for (const CxDbObjectId id : references())
        if (const auto reference = open<BlockReference>(id, Access::read)) {
            reference->recordGraphicsModified();
            reference->setModified();
        }
}

Crvx::ErrorStatus AttachedDrawing::subErase(bool erasing) {
    if (erasing && std::exchange(shown_, std::nullopt)) closeUnshown(*database());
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
