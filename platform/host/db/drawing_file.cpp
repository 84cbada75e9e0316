#include "platform/host/db/drawing_file.h"

#include "platform/common/scope.h"
#include "platform/files/files.h"
#include "platform/host/db/proxy.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <unordered_map>
#include <zlib.h>

namespace {

constexpr std::array<char, 8> signature{'R', 'o', 'a', 'd', 'D', 'w', 'g', '\n'};
constexpr uint32_t currentFormat = 1;

uint32_t checksumOf(std::string_view bytes) {
    return static_cast<uint32_t>(crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
}

/// A reference is stored as its handle, shifted by one bit for its kind.
uint64_t packed(const ObjectReference& reference, uint32_t drawing) {
    const bool foreign = reference.id.drawing() != drawing;
    return foreign ? 0 : reference.id.handle().value << 1 | uint64_t{reference.hard};
}

/// Whether owners nest too deep: going down from them takes a call for each level, which no file may make endless.
bool isTooDeep(const CxDbObject* owner) {
    constexpr int deepest = 1000;
    int level = 0;
    for (; owner && level <= deepest; ++level)
        owner = ObjectKeeper::find(owner->ownerId());
    return level > deepest;
}

/// Whether an object can be filed with this owner, null for none. Who reads the file must know the owner before.
bool hasPlace(const CxDbObject& object, const CxDbObject* owner) {
    if (!owner) return object.ownerId().isNull();
    return !owner->isErased() && owner->objectId() < object.objectId() && !isTooDeep(owner);
}

/// Numbers classes in the order in which they first appear.
class ClassList {
public:
    uint32_t numberOf(const std::string& name, uint32_t proxyFlags) {
        const auto [known, isNew] = numbers_.try_emplace(name, static_cast<uint32_t>(numbers_.size()));
        if (isNew) {
            list_.value(name);
            list_.value(proxyFlags);
        }
        return known->second;
    }
    /// Writes the count, then name and proxy flags of each class.
    void writeTo(FieldList& file) {
        file.value(static_cast<uint32_t>(numbers_.size()));
        file.bytes(std::as_writable_bytes(std::span(bytes_)));
    }

private:
    std::string bytes_;
    FieldList list_{bytes_, FilerKind::file};
    std::unordered_map<std::string, uint32_t> numbers_;
};

} // namespace

std::optional<std::string> readDrawingFile(const RvcFilename& file) {
    constexpr std::string_view start = "Road"; // of packed files too
    return RvcWin32Utils::readFile(file, start);
}

uint32_t checksumAtEnd(std::string_view bytes) {
    uint32_t checksum = 0;
    if (bytes.size() >= sizeof checksum)
        std::memcpy(&checksum, bytes.data() + bytes.size() - sizeof checksum, sizeof checksum);
    return checksum;
}

std::optional<uint32_t> checksumOfFile(const RvcFilename& file) {
    if (!RvcWin32Utils::fileExists(file)) return std::nullopt;
    std::array<char, sizeof(uint32_t)> end{};
    std::ifstream stream(file.local(), std::ios::binary);
    stream.seekg(-std::streamoff{end.size()}, std::ios::end);
    stream.read(end.data(), end.size());
    return checksumAtEnd({end.data(), end.size()});
}

Crvx::ErrorStatus writeDrawing(std::string& bytes, const Guid& fingerprint, uint64_t nextHandle,
                               const ObjectTable& objects) {
    ClassList classes;
    std::string filed, content;
    std::vector<ObjectReference> references;
    std::vector<uint64_t> places;
    FieldList file(filed, FilerKind::file);
    uint32_t count = 0;
    for (CxDbObject* each = objects.after(0); each; each = objects.after(each->objectId().handle().value)) {
        if (each->isErased()) continue;
        if (!hasPlace(*each, ObjectKeeper::find(each->ownerId()))) return Crvx::eUnsavable;
        const ObjectKeeper::Hold open(*each, false);
        const auto* proxy = dynamic_cast<const ProxyObject*>(each);
        const CxRxClass* type = ObjectKeeper::classOf(*each);
        content.clear();
        references.clear();
        if (!proxy) {
            FieldList fields(content, FilerKind::file, &references);
            fields.fileRepeatedOnce();
            if (const auto status = each->dwgOutFields(fields)) return status;
        }
        places.clear();
        for (const ObjectReference& reference : proxy ? proxy->references : references)
            places.push_back(packed(reference, each->objectId().drawing()));

        file.value(each->objectId().handle().value);
        file.value(proxy ? classes.numberOf(proxy->originalClass, proxy->proxyFlags)
                         : classes.numberOf(type->name(), type->record().proxyFlags));
        file.value(each->ownerId().handle().value);
        file.list(places);
        file.value(proxy ? proxy->content : content);
        ++count;
    }

    const size_t begin = bytes.size();
    FieldList head(bytes, FilerKind::file);
    head.value(signature);
    head.value(currentFormat);
    head.value(fingerprint);
    head.value(nextHandle);
    classes.writeTo(head);
    head.value(count);
    bytes += filed;
    head.value(checksumOf(std::string_view(bytes).substr(begin)));
    return file.status();
}

// A packed file is its own signature, the size of the drawing's bytes, these deflated, and a checksum of all that.
constexpr std::string_view packedSignature = "RoadPack";
using PackedSize = uint64_t;
constexpr size_t packedHead = packedSignature.size() + sizeof(PackedSize);

std::string packedDrawing(std::string_view bytes) {
    constexpr int fast = 1;
    const PackedSize size = bytes.size();
    uLongf room = compressBound(size);
    std::string packed(packedSignature);
    packed.append(reinterpret_cast<const char*>(&size), sizeof size);
    packed.resize(packedHead + room);
    compress2(reinterpret_cast<Bytef*>(packed.data() + packedHead), &room, reinterpret_cast<const Bytef*>(bytes.data()),
              size, fast);
    packed.resize(packedHead + room);
    const uint32_t checksum = checksumOf(packed);
    return packed.append(reinterpret_cast<const char*>(&checksum), sizeof checksum);
}

bool unpackDrawing(std::string& bytes) {
    constexpr PackedSize most = 1040; // bytes that one packed byte can stand for
    if (!bytes.starts_with(packedSignature)) return true;
    PackedSize size = 0;
    uint32_t checksum = 0;
    if (bytes.size() < packedHead + sizeof checksum) return false;
    const std::string_view packed(bytes.data(), bytes.size() - sizeof checksum);
    std::memcpy(&size, packed.data() + packedSignature.size(), sizeof size);
    std::memcpy(&checksum, packed.data() + packed.size(), sizeof checksum);
    if (checksum != checksumOf(packed) || size / most > packed.size()) return false;
    std::string content(size, '\0');
    uLongf found = size;
    const auto* from = reinterpret_cast<const Bytef*>(packed.data() + packedHead);
    if (uncompress(reinterpret_cast<Bytef*>(content.data()), &found, from, packed.size() - packedHead) != Z_OK ||
        found != size)
        return false;
    bytes = std::move(content);
    return true;
}

void DrawingReader::FiledClass::fields(FieldList& file) {
    file.value(name);
    file.value(proxyFlags);
    if (!file.reading()) return;
    type = cxrxFindCxRxClass(name);
    if (type && (!type->record().create || !type->derivesFrom(desc<CxDbObject>()))) type = nullptr;
}

Crvx::ErrorStatus DrawingReader::readHead() {
    std::array<char, 8> found{};
    uint32_t format = 0;
    const uint32_t checksum = checksumAtEnd(bytes_);
    if (bytes_.size() < sizeof checksum) return Crvx::eDamaged;
    const std::string_view content(bytes_.data(), bytes_.size() - sizeof checksum);

    FieldList file(content, FilerKind::file);
    file.value(found);
    file.value(format);
    if (!file || found != signature || checksum != checksumOf(content)) return Crvx::eDamaged;
    if (format != currentFormat) return Crvx::eUnreadableVersion;
    file.value(fingerprint_);
    file.value(nextHandle_);
    file.list(classes_);
    objects_.resize(file.count(0));
    for (FiledObject& object : objects_) {
        file.value(object.handle);
        file.value(object.type);
        file.value(object.owner);
        object.references = file.view(sizeof(uint64_t));
        object.content = file.view(1);
    }
    const bool isWhole = file && file.bytesLeft() == 0 && nextHandle_ >> CxDbHandle::bits == 0;
    return isWhole ? Crvx::eOk : Crvx::eDamaged;
}

Crvx::ErrorStatus DrawingReader::readObjects() {
    uint64_t last = 0;
    for (const FiledObject& filed : objects_) {
        if (filed.handle <= last || filed.handle >= nextHandle_) return Crvx::eDamaged;
        if (const auto status = place(filed)) return status;
        last = filed.handle;
    }
    for (const FiledObject& filed : objects_)
        if (CxDbObject* object = ObjectKeeper::find(drawing_.getCxDbObjectId({filed.handle}));
            ObjectKeeper::isUnread(*object))
            readNow(*object);
    return failure_;
}

CxRxClass* DrawingReader::classFor(const FiledObject& filed) const {
    uint16_t version = 0;
    FieldList content(filed.content, FilerKind::file);
    content.value(version);
    if (version != currentObjectVersion) {
        VersionReport& report = versionReport(drawing_);
        ++(version < currentObjectVersion ? report.older : report.newer);
    }
    CxRxClass* type = classes_[filed.type].type;
    const bool isReadable = type && version >= oldestObjectVersion && version <= currentObjectVersion;
    return isReadable ? type : desc<ProxyObject>();
}

Crvx::ErrorStatus DrawingReader::place(const FiledObject& filed) {
    CxDbObject* owner = ObjectKeeper::find(drawing_.getCxDbObjectId({filed.owner}));
    if (filed.type >= classes_.size() || (filed.owner && !owner) || isTooDeep(owner)) return Crvx::eDamaged;
    CxRxClass* type = classFor(filed);
    std::unique_ptr<CxDbObject> object(static_cast<CxDbObject*>(type->create().release()));
    if (auto* proxy = dynamic_cast<ProxyObject*>(object.get())) {
        proxy->originalClass = classes_[filed.type].name;
        proxy->proxyFlags = classes_[filed.type].proxyFlags;
        proxy->content = filed.content;
        proxy->references = referencesOf(filed);
    } else {
        ObjectKeeper::markUnread(*object);
    }
    ObjectKeeper::settle(drawing_, std::move(object), type, filed.handle, owner);
    return Crvx::eOk;
}

std::vector<ObjectReference> DrawingReader::referencesOf(const FiledObject& filed) const {
    std::vector<ObjectReference> references(filed.references.size() / sizeof(uint64_t));
    for (size_t i = 0; i < references.size(); ++i) {
        uint64_t stored = 0;
        std::memcpy(&stored, filed.references.data() + i * sizeof stored, sizeof stored);
        references[i].hard = stored & 1;
        const uint64_t handle = stored >> 1;
        if (handle && handle < nextHandle_) references[i].id = ObjectKeeper::idIn(drawing_, handle);
    }
    return references;
}

Crvx::ErrorStatus DrawingReader::readNow(CxDbObject& object) {
    constexpr int mostAtOnce = 50; // objects that need each other; each one takes some of the stack
    if (beingRead_ >= mostAtOnce) return Crvx::eBeingRead;
    const ValueScope count(beingRead_, beingRead_ + 1);
    const ObjectKeeper::ReadingScope reading(object);
    if (!reading) return Crvx::eBeingRead;
    const auto filed = std::ranges::lower_bound(objects_, object.objectId().handle().value, {}, &FiledObject::handle);
    const auto references = referencesOf(*filed);
    FieldList file(filed->content, FilerKind::file, &references);
    file.fileRepeatedOnce();
    const auto status = object.dwgInFields(file);
    if (status && !failure_) failure_ = status == Crvx::eEndOfData ? Crvx::eDamaged : status;
    return status;
}
