// Results that are kept for the length of a rebuild.
#pragma once

#include <map>
#include <stdexcept>
#include <utility>

/// Keeps values by key while at least one `Scope` on it lives; the end of the last one empties it. So nobody has to
/// know whether a rebuild runs: outside of one every look-up misses and nothing is kept.
///
/// Keys compare exactly, doubles included. A process-wide cache is a function that returns its static object.
template <class Key, class Value> class GenericRvcCache {
public:
    class Scope {
    public:
        explicit Scope(GenericRvcCache& cache) : cache_(cache) { ++cache_.scopes_; }
        ~Scope() {
            if (--cache_.scopes_ == 0) cache_.clear();
        }
        Scope(const Scope&) = delete;
        Scope& operator=(const Scope&) = delete;

    private:
        GenericRvcCache& cache_;
    };

    bool isActive() const { return scopes_ > 0; }
    bool contains(const Key& key) const { return values_.contains(key); }
    /// The value of a key; null when absent. It stays in place until it is overwritten, erased or cleared.
    const Value* find(const Key& key) const {
        const auto found = values_.find(key);
        return found == values_.end() ? nullptr : &found->second;
    }
    const Value& at(const Key& key) const {
        if (const Value* value = find(key)) return *value;
        throw std::out_of_range("no such key in the cache");
    }
    /// Keeps the value in place of an older one of the key. False outside a scope: nothing is kept.
    bool set(const Key& key, Value value) {
        if (isActive()) values_.insert_or_assign(key, std::move(value));
        return isActive();
    }
    size_t erase(const Key& key) { return values_.erase(key); }
    /// Forgets all values: between two passes of one rebuild, when what they were computed from has changed.
    void clear() { values_.clear(); }

private:
    std::map<Key, Value> values_;
    int scopes_ = 0;
};
