// Large values that are equal in many places.
#pragma once

#include <array>
#include <memory>
#include <utility>

/// A value that its copies share until one of them is changed. Copying costs as much as copying a pointer, and the
/// default value needs no memory.
template <class T> class CopyOnWrite {
public:
    CopyOnWrite() = default;
    CopyOnWrite(T value) : value_(std::make_shared<T>(std::move(value))) {}

    const T& operator*() const { return value_ ? *value_ : unchanged(); }
    const T* operator->() const { return &**this; }

    /// The value to change, before the next copy is made: later copies share what the reference leads to.
    T& write() {
        if (!value_) {
            value_ = std::make_shared<T>();
        } else if (value_.use_count() > 1) {
            value_ = std::make_shared<T>(std::as_const(*value_));
        }
        return *value_;
    }
    void reset() { value_.reset(); }
    /// The shared value for those who keep it without its type, and the way back. Null: the default value.
    std::shared_ptr<void> held() const { return value_; }
    void takeHeld(const std::shared_ptr<void>& held) { value_ = std::static_pointer_cast<T>(held); }
    /// Whether both share one value. True without a look at it; false doesn't say that the values differ.
    bool isSharedWith(const CopyOnWrite& other) const { return value_ == other.value_; }

    /// Shares the value with an equal one that one of the last few calls had. This serves values that are read one by
    /// one from a file in which the same few come again and again.
    void shareRepeated() {
        static std::array<CopyOnWrite, 32> recent;
        static size_t expected = 0;
        for (size_t i = 0; i < recent.size(); ++i) {
            const size_t position = (expected + i) % recent.size();
            if (!recent[position].value_ || !(recent[position] == *this)) continue;
            *this = recent[position];
            expected = position + 1;
            return;
        }
        recent[expected++ % recent.size()] = *this;
    }

    bool operator==(const CopyOnWrite& other) const { return isSharedWith(other) || **this == *other; }

private:
    static const T& unchanged() {
        static const T value;
        return value;
    }

    std::shared_ptr<T> value_;
};
