// The one list of stored fields that every class writes, and everything that walks it: files, copies, undo, and the
// translation of ids.
//
//     void RvcSubassemblyLinkData::fields(FieldList& file) {
//         RvcSubassemblyElementData::fields(file);
//         file.list(pointIndices);
//         if (file.version() >= 437)
//             file.value(slope);
//     }
//
// Stored are: bool as one byte; numbers in their own width, little-endian, doubles bit for bit; texts as a 32-bit
// length and UTF-8; GUIDs as 16 raw bytes; points, vectors and matrices as doubles, row by row; containers as a 32-bit
// count, then each item.
//
// What comes again and again in an object of a drawing, like the parameters of a subassembly at each station, stands in
// the file where it comes first, and behind that its number.
//
// A failed list stays failed: reading then leaves 0, false, an empty text, a null id, and lists end. No count is
// believed: containers grow item by item and fail with eDamaged once it exceeds the bytes that are left.
#pragma once

#include "platform/common/copy_on_write.h"
#include "platform/common/guid.h"
#include "platform/common/status.h"
#include "platform/geometry/matrix.h"
#include "platform/host/db/object_id.h"

#include <bit>
#include <cstddef>
#include <cstring>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

/// What a list of fields is walked for. It decides what is filed only where a class says so.
enum class FilerKind { file = 0, copy = 1, undo = 2, bag = 3, idTranslation = 4, wblockClone = 5 };

/// The versions of stored objects, one number for all classes: the oldest that can be read, and the written one.
extern const uint16_t oldestObjectVersion, currentObjectVersion;

/// An id that an object names. Objects that are written out take along what they name by hard pointers.
struct ObjectReference {
    CxDbObjectId id;
    bool hard = false;
};

/// Whether the bytes of a type in memory are its bytes in the file.
template <class V>
inline constexpr bool isFiledRaw =
    (std::is_integral_v<V> && !std::is_same_v<V, bool>) || std::is_same_v<V, double> || std::is_same_v<V, float>;
template <> inline constexpr bool isFiledRaw<Guid> = sizeof(Guid) == 16;
template <> inline constexpr bool isFiledRaw<PlanVector> = sizeof(PlanVector) == 16;
template <> inline constexpr bool isFiledRaw<CxGePoint2d> = sizeof(CxGePoint2d) == 16;
template <> inline constexpr bool isFiledRaw<CxGePoint3d> = sizeof(CxGePoint3d) == 24;
template <> inline constexpr bool isFiledRaw<CxGeVector3d> = sizeof(CxGeVector3d) == 24;
template <> inline constexpr bool isFiledRaw<CxGeMatrix2d> = sizeof(CxGeMatrix2d) == 72;
template <> inline constexpr bool isFiledRaw<CxGeMatrix3d> = sizeof(CxGeMatrix3d) == 128;

/// What undo keeps of an object: its fields as bytes, and the values among them that copies share.
struct UndoContent {
    std::string bytes;
    std::vector<std::shared_ptr<void>> shared;
};

class FieldList {
public:
    using Visitor = std::function<void(CxDbObjectId& id, bool hard)>;

    /// Writes behind what stands in `bytes`, or reads from its start. For tests of a record, and for whoever keeps one
    /// in memory; drawings, undo and cloning make their own.
    FieldList(std::string& bytes, bool reading, uint16_t version = currentObjectVersion,
              FilerKind kind = FilerKind::file)
        : kind_(kind),
          version_(version) {
        reading ? readFrom(bytes) : writeTo(bytes);
    }
    /// Reads from the bytes. With references, ids are stored as places in these.
    FieldList(std::string_view bytes, FilerKind kind, const std::vector<ObjectReference>* references = nullptr)
        : kind_(kind),
          known_(references) {
        readFrom(bytes);
    }
    /// Writes behind the bytes. With references, ids are appended to these and stored as their places there.
    FieldList(std::string& bytes, FilerKind kind, std::vector<ObjectReference>* references = nullptr)
        : kind_(kind),
          named_(references) {
        writeTo(bytes);
    }
    /// Reads what undo has kept.
    explicit FieldList(const UndoContent& content) : kind_(FilerKind::undo), kept_(&content.shared) {
        readFrom(content.bytes);
    }
    /// Writes what undo is to keep.
    explicit FieldList(UndoContent& content) : kind_(FilerKind::undo), keeping_(&content.shared) {
        writeTo(content.bytes);
    }
    /// Only visits the ids; they may be replaced in place, all other items stay as they are.
    explicit FieldList(const Visitor& visitor) : kind_(FilerKind::idTranslation), visitor_(&visitor) {}

    FieldList(const FieldList&) = delete;
    FieldList& operator=(const FieldList&) = delete;

    /// Has repeated values filed once. Only drawings do so: in other places equal objects have equal bytes, whichever
    /// of their values are shared.
    void fileRepeatedOnce() { repeated_ = std::make_unique<RepeatedValues>(); }

    FilerKind kind() const { return kind_; }
    /// The version of the object that is being filed: the same list reads old and new ones.
    uint16_t version() const { return version_; }
    /// Whether the list reads. A list that only visits ids neither reads nor writes.
    bool reading() const { return mode_ == Mode::read; }
    bool writing() const { return mode_ == Mode::write; }

    /// The first failure, which stays; eOk while all is good.
    Crvx::ErrorStatus status() const { return status_; }
    explicit operator bool() const { return status_ == Crvx::eOk; }
    void fail(Crvx::ErrorStatus status) {
        if (status_ == Crvx::eOk) status_ = status;
        at_ = end_ = nullptr; // every later read finds nothing
    }
    size_t bytesLeft() const { return static_cast<size_t>(end_ - at_); }

    /// Files a number, a text, a point, a container, or a record that has `fields(FieldList&)` as a member or
    /// `fields(FieldList&, Record&)` beside it. A std::array is filed without a count.
    template <class V> void value(V& field) {
        static_assert(!std::is_same_v<V, CxDbObjectId>, "say hardPointer or softPointer");
        static_assert(!std::is_enum_v<V>, "say valueAs with the stored width");
        if constexpr (isFiledRaw<V>)
            raw(&field, sizeof field);
        else if constexpr (std::is_same_v<V, bool>)
            valueAs<uint8_t>(field);
        else if constexpr (std::is_same_v<V, std::string>)
            text(field);
        else if constexpr (requires { field.fields(*this); })
            field.fields(*this);
        else if constexpr (requires { typename V::mapped_type; })
            map(field);
        else if constexpr (requires { field.begin(), field.clear(); })
            list(field);
        else if constexpr (requires { std::tuple_size<V>::value, field.begin(); })
            for (auto& each : field)
                value(each);
        else
            fields(*this, field);
    }
    /// Files a value that copies share. Undo keeps the value itself, which costs nothing while others have it too.
    /// Equal ones that are read one after the other are shared again.
    template <class T> void value(CopyOnWrite<T>& field) {
        if (keepShared(field)) return;
        repeated(field, field.held().get(), [this](CopyOnWrite<T>& whole) {
            if (writing()) {
                value(const_cast<T&>(*whole));
            } else {
                if (reading()) whole.reset();
                value(whole.write());
                whole.shareRepeated();
            }
        });
    }
    /// Files a value by a function, `fileWhole(field)`, or by its number when the object had the same one before.
    /// Copies of a value have the same identity, and others do not have it as long as one of them is there.
    template <class T, class FileWhole> void repeated(T& field, const void* identity, FileWhole fileWhole) {
        if (!repeated_ || version_ < sinceRepeatedValues || mode_ == Mode::visit) return fileWhole(field);
        constexpr uint32_t isNew = 0;
        RepeatedValuesOf<T>& known = repeated_->template of<T>();
        uint32_t number = isNew; // else from 1 on
        if (writing())
            if (const auto found = known.numbers.find(identity); found != known.numbers.end()) number = found->second;
        raw(&number, sizeof number);
        if (number == isNew) {
            fileWhole(field);
            known.values.push_back(field);
            if (writing()) known.numbers.emplace(identity, static_cast<uint32_t>(known.values.size()));
        } else if (number > known.values.size()) {
            fail(Crvx::eDamaged);
        } else if (reading()) {
            field = known.values[number - 1];
        }
    }
    /// Files a value that copies share as such. False: only undo does so, and this is something else.
    template <class T> bool keepShared(CopyOnWrite<T>& field) {
        if (!keeping_ && !kept_) return false;
        std::shared_ptr<void> held = field.held();
        shared(held);
        if (reading()) field.takeHeld(held);
        return true;
    }
    /// Writes a constant; when reading, what stands there is passed over.
    template <class V> void value(const V& constant) {
        if (reading()) {
            V passedOver = constant;
            value(passedOver);
        } else
            value(const_cast<V&>(constant));
    }
    void value(std::string_view constant) { value(std::string(constant)); }
    void value(const char* constant) { value(std::string(constant)); }

    /// Files an enumeration or count in the width that it is stored with.
    template <class Stored, class V> void valueAs(V& field) {
        Stored stored = static_cast<Stored>(field);
        raw(&stored, sizeof stored);
        if (reading()) field = static_cast<V>(stored);
    }
    template <class Stored, class V> void valueAs(const V& constant) {
        V copy = constant;
        valueAs<Stored>(copy);
    }

    /// Files raw bytes, without a count in front.
    void bytes(std::span<std::byte> block) { raw(block.data(), block.size()); }

    void hardPointer(CxDbObjectId& id) { pointer(id, true); }
    void softPointer(CxDbObjectId& id) { pointer(id, false); }
    /// Files arrays and sets of ids.
    template <class Ids> void hardPointers(Ids& ids) {
        items(ids, [this](CxDbObjectId& id) { hardPointer(id); });
    }
    template <class Ids> void softPointers(Ids& ids) {
        items(ids, [this](CxDbObjectId& id) { softPointer(id); });
    }

    /// Files vectors and sets.
    template <class Items> void list(Items& all) {
        using Item = typename Items::value_type;
        if constexpr (isFiledRaw<Item> && requires { all.data(); })
            rawItems(all);
        else
            items(all, [this](Item& item) { value(item); });
    }
    /// Files each item of a container by a function, `fileItem(item)`.
    template <class List, class FileItem> void list(List& all, FileItem&& fileItem) { items(all, fileItem); }
    /// Files key and value of each entry, in the order of the map.
    template <class Map> void map(Map& entries) {
        items(entries, [this](auto& key, auto& entry) {
            value(key);
            value(entry);
        });
    }
    /// Files each entry by a function, `fileEntry(key, entry)`. Of entries with one key the first counts.
    template <class Map, class FileEntry> void map(Map& entries, FileEntry&& fileEntry) { items(entries, fileEntry); }
    /// Files maps whose keys are ids.
    template <class Map> void hardPointerMap(Map& entries) { pointerMap(entries, true); }
    template <class Map> void softPointerMap(Map& entries) { pointerMap(entries, false); }
    /// Files a field that older versions do not have: they leave it at `before`.
    template <class V> void valueSince(uint16_t version, V& field, const std::type_identity_t<V>& before) {
        if (this->version() >= version)
            value(field);
        else if (reading())
            field = before;
    }
    template <class Stored, class V>
    void valueSinceAs(uint16_t version, V& field, const std::type_identity_t<V>& before) {
        if (this->version() >= version)
            valueAs<Stored>(field);
        else if (reading())
            field = before;
    }
    /// Files a bool, then the value when there is one.
    template <class V> void optional(std::optional<V>& field) {
        bool present = field.has_value();
        value(present);
        if (reading()) present ? void(field.emplace()) : field.reset();
        if (field) value(*field);
    }
    /// Writes the count, or reads it: for a loop of one's own.
    uint32_t count(size_t present);

    /// Reads a 32-bit count and so many items of this size, as they lie in memory that outlives the list.
    std::string_view view(size_t itemSize);

    /// Files the version ahead of an object's fields: `version()` from here on. One that cannot be read fails with
    /// eUnreadableVersion.
    void objectVersion();

private:
    enum class Mode : uint8_t { read, write, visit };
    static constexpr uint16_t sinceRepeatedValues = 1220;

    /// The values of a type that an object has had so far.
    template <class T> struct RepeatedValuesOf {
        std::vector<T> values;
        std::unordered_map<const void*, uint32_t> numbers; // by identity; only while writing
    };
    class RepeatedValues {
    public:
        template <class T> RepeatedValuesOf<T>& of() {
            static const size_t type = numberOfNextType();
            if (type >= byType_.size()) byType_.resize(type + 1);
            if (!byType_[type]) byType_[type] = std::make_shared<RepeatedValuesOf<T>>();
            return *static_cast<RepeatedValuesOf<T>*>(byType_[type].get());
        }

    private:
        static size_t numberOfNextType();
        std::vector<std::shared_ptr<void>> byType_;
    };
    static_assert(std::endian::native == std::endian::little, "numbers are copied as they lie in memory");

    void readFrom(std::string_view bytes) {
        mode_ = Mode::read;
        at_ = bytes.data();
        end_ = at_ + bytes.size();
    }
    void writeTo(std::string& bytes) {
        mode_ = Mode::write;
        out_ = &bytes;
    }

    // Nearly all fields come this way. Compilers that do not put it in place there take a tenth longer.
    [[gnu::always_inline]] void raw(void* field, size_t size) {
        if (mode_ == Mode::write)
            out_->append(static_cast<const char*>(field), size);
        else if (mode_ == Mode::read) {
            if (size <= bytesLeft()) [[likely]] {
                if (size) std::memcpy(field, at_, size);
                at_ += size;
            } else {
                std::memset(field, 0, size);
                fail(Crvx::eEndOfData);
            }
        }
    }
    void text(std::string& field);
    void shared(std::shared_ptr<void>& held);
    void pointer(CxDbObjectId& id, bool hard);

    template <class Items> void rawItems(Items& all) {
        const uint32_t size = count(all.size());
        if (reading()) {
            if (size > bytesLeft() / sizeof(typename Items::value_type)) fail(Crvx::eDamaged);
            all.resize(*this ? size : 0);
        }
        if (!all.empty()) raw(all.data(), all.size() * sizeof(typename Items::value_type));
    }

    template <class Map> void pointerMap(Map& entries, bool hard) {
        items(entries, [&](CxDbObjectId& id, auto& entry) {
            pointer(id, hard);
            value(entry);
        });
    }
    // Undo does not keep the shared value: in a rebuilt road it would be one of its own for each record, while the
    // bytes are nearly those of the record before.
    template <class Map> void pointerMap(CopyOnWrite<Map>& entries, bool hard) {
        pointerMap(writing() ? const_cast<Map&>(*entries) : entries.write(), hard); // writing changes nothing
    }

    /// Files the items of a container. `file` handles one in place, for maps `file(key, value)`. Keys are taken out of
    /// their container while ids are visited, because they may change.
    template <class Items, class File> void items(Items& all, File&& file) {
        if (mode_ == Mode::read) {
            readItems(all, file, count(0));
            return;
        }
        count(all.size());
        if constexpr (requires { typename Items::key_type; }) {
            if (mode_ == Mode::visit)
                visitKeyed(all, file);
            else
                for (auto& each : all)
                    applyTo(const_cast<std::remove_const_t<std::remove_reference_t<decltype(each)>>&>(each), file);
        } else if constexpr (std::is_same_v<typename Items::value_type, bool>) {
            for (bool each : all)
                file(each);
        } else
            for (auto& each : all)
                file(each);
    }
    template <class Items, class File> void readItems(Items& all, File& file, uint32_t size) {
        all.clear();
        for (uint32_t i = 0; i < size; ++i) {
            if constexpr (requires { typename Items::mapped_type; }) {
                std::pair<typename Items::key_type, typename Items::mapped_type> item;
                file(item.first, item.second);
                if (!*this) return;
                all.insert(all.end(), std::move(item));
            } else {
                typename Items::value_type item{};
                file(item);
                if (!*this) return;
                all.insert(all.end(), std::move(item));
            }
        }
    }
    template <class Items, class File> static void visitKeyed(Items& all, File& file) {
        Items visited;
        while (!all.empty()) {
            auto node = all.extract(all.begin());
            if constexpr (requires { typename Items::mapped_type; })
                file(node.key(), node.mapped());
            else
                file(node.value());
            visited.insert(std::move(node));
        }
        all = std::move(visited);
    }
    template <class K, class V, class File> static void applyTo(std::pair<const K, V>& item, File& file) {
        file(const_cast<K&>(item.first), item.second);
    }
    template <class Item, class File> static void applyTo(Item& item, File& file) { file(item); }

    const char* at_ = nullptr;
    const char* end_ = nullptr;
    std::string* out_ = nullptr;
    Mode mode_ = Mode::visit;
    FilerKind kind_;
    Crvx::ErrorStatus status_ = Crvx::eOk;
    uint16_t version_ = currentObjectVersion;
    const std::vector<ObjectReference>* known_ = nullptr;
    std::vector<ObjectReference>* named_ = nullptr;
    const std::vector<std::shared_ptr<void>>* kept_ = nullptr;
    std::vector<std::shared_ptr<void>>* keeping_ = nullptr;
    const Visitor* visitor_ = nullptr;
    std::unique_ptr<RepeatedValues> repeated_;
};

/// Writes objects into files with an older version while it lives: for tests of version gates.
class ObjectVersionScope {
public:
    explicit ObjectVersionScope(uint16_t version);
    ~ObjectVersionScope();
    ObjectVersionScope(const ObjectVersionScope&) = delete;
    ObjectVersionScope& operator=(const ObjectVersionScope&) = delete;

private:
    uint16_t old_;
};

/// Objects of another version that reading a drawing met. Newer ones are kept as proxies.
struct VersionReport {
    uint32_t older = 0, newer = 0;
};
VersionReport& versionReport(CxDbDatabase& database);
