// Long runs of bytes of which many are kept and few differ in much, as undo has them.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

/// A run of bytes in pieces that other runs share.
using BytePieces = std::vector<std::shared_ptr<const std::string>>;

/// Keeps runs of bytes so that what is equal in them stands in memory once, wherever it lies. They are cut where their
/// content says so and not at fixed places: behind an insertion a run has the same pieces as before.
class RepeatedBytes {
public:
    BytePieces keep(std::string_view bytes);
    static std::string join(const BytePieces& pieces);

private:
    struct Content {
        using is_transparent = void;
        static std::string_view of(std::string_view bytes) { return bytes; }
        static std::string_view of(const BytePieces::value_type& piece) { return *piece; }
        size_t operator()(const auto& bytes) const { return std::hash<std::string_view>()(of(bytes)); }
        bool operator()(const auto& a, const auto& b) const { return of(a) == of(b); }
    };
    std::unordered_set<BytePieces::value_type, Content, Content> known_;
    size_t mostKnown_ = 0; // with more of them it forgets those that no run has any more
};
