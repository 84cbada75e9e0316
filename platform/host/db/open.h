// Opening objects for the length of a scope.
//
//     auto alignment = open<RvcDbAlignment>(id, Access::read);
//     if (!alignment)
//         return alignment.status();
//
// Nobody locks anybody out: an object may be open any number of times, for read and for write, also while its changes
// are being told. Each scope gives back what it took. When the last one ends the object closes: `subClose`, then the
// news of its change.
#pragma once

#include "platform/common/status.h"
#include "platform/host/db/object_id.h"
#include "platform/host/rx/object.h"

#include <type_traits>
#include <utility>

enum class Access { read, write };

struct OpenOptions {
    bool acceptErased = false;
    /// The answer for an object of another class.
    Crvx::ErrorStatus otherClass = Crvx::eWrongClass;
    /// Files the object anew for undo at its next change, so that `revert` finds the state at this opening even when
    /// the same command has changed the object before.
    bool revertible = false;
};

/// The answer of the functions behind `open`; call `open`.
struct OpenedObject {
    CxDbObject* object = nullptr;
    Crvx::ErrorStatus status = Crvx::eNotOpen;
    uint64_t undoMark = 0; // where the undo stack stood at opening
};
OpenedObject openObject(CxDbObjectId id, Access access, const CxRxClass* wanted, const OpenOptions& options);
void closeObject(CxDbObject& object, Access access);
void revertObject(CxDbObject& object, uint64_t undoMark);

/// An object that is open as long as this lives, or the status that says why it is not.
template <class T> class Opened {
public:
    Opened() = default;
    Opened(Crvx::ErrorStatus status) : status_(status) {}
    Opened(const OpenedObject& opened, Access access)
        : object_(static_cast<T*>(opened.object)),
          status_(opened.status),
          access_(access),
          undoMark_(opened.undoMark) {}
    template <class Derived>
    requires std::is_convertible_v<Derived*, T*> Opened(Opened<Derived>&& other)
    noexcept
        : object_(std::exchange(other.object_, nullptr)),
          status_(other.status_),
          access_(other.access_),
          undoMark_(other.undoMark_) {}
    Opened& operator=(Opened&& other) noexcept {
        if (this != &other) {
            close();
            object_ = std::exchange(other.object_, nullptr);
            status_ = other.status_;
            access_ = other.access_;
            undoMark_ = other.undoMark_;
        }
        return *this;
    }
    Opened(Opened&& other) noexcept
        : object_(std::exchange(other.object_, nullptr)),
          status_(other.status_),
          access_(other.access_),
          undoMark_(other.undoMark_) {}
    ~Opened() { close(); }

    explicit operator bool() const { return object_ != nullptr; }
    Crvx::ErrorStatus status() const { return status_; }
    T* get() const { return object_; }
    T* operator->() const { return object_; }
    T& operator*() const { return *object_; }

    /// Closes the object before the end of the scope.
    void close() {
        if (T* object = std::exchange(object_, nullptr)) closeObject(*object, access_);
    }
    /// Closes the object; what was recorded for it since it was opened is undone and forgotten, and nobody is told.
    /// `OpenOptions::revertible` says when that is the whole change.
    void revert() {
        if (T* object = std::exchange(object_, nullptr)) {
            revertObject(*object, undoMark_);
            closeObject(*object, access_);
        }
    }

private:
    template <class> friend class Opened;

    T* object_ = nullptr;
    Crvx::ErrorStatus status_ = Crvx::eNotOpen;
    Access access_ = Access::read;
    uint64_t undoMark_ = 0;
};

/// Opens an object for one scope. Tests in this order; on failure nothing is open and there is no pointer:
///   eNullId      null id
///   eNoDrawing   its drawing is closed, or has no such object
///   otherClass   the class is neither T, nor derived from it, nor a proxy
///   eProxy       a proxy, unless T is CxDbObject
///   eErased      erased, and not accepted
///   eReadOnly    for write, in an external reference
///   eBeingRead   the object is just being read and has named itself through others
template <class T> Opened<T> open(CxDbObjectId id, Access access, const OpenOptions& options = {}) {
    return {openObject(id, access, descriptorOf<T>(), options), access};
}

/// Write access for one scope to an object that is open for read.
class WriteAccess {
public:
    explicit WriteAccess(const CxDbObject& object);
    ~WriteAccess();
    WriteAccess(const WriteAccess&) = delete;
    WriteAccess& operator=(const WriteAccess&) = delete;

    /// eOk: access was given here and ends here; eAlreadyWritable: it was there and stays; eNotOpen, eReadOnly: none.
    Crvx::ErrorStatus status() const { return status_; }
    /// Whether the object can be written, by this scope's access or by that of another one.
    explicit operator bool() const { return status_ == Crvx::eOk || status_ == Crvx::eAlreadyWritable; }

private:
    CxDbObject& object_;
    Crvx::ErrorStatus status_;
};
