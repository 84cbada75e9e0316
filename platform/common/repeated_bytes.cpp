#include "platform/common/repeated_bytes.h"

#include <algorithm>
#include <cstdint>

/// How many bytes belong to the first piece. It ends behind 64 bytes that give a rare sum: one in a thousand does.
static size_t firstPiece(std::string_view bytes) {
    constexpr size_t shortest = 128, longest = 8192;
    constexpr uint64_t spread = 0x9E3779B97F4A7C15;
    const size_t end = std::min(bytes.size(), longest);
    uint64_t sum = 0; // each byte leaves it after 64 others
    for (size_t i = 0; i < end; ++i) {
        sum = (sum << 1) + static_cast<uint8_t>(bytes[i]) * spread;
        if (sum >> 54 == 0 && i + 1 >= shortest) return i + 1;
    }
    return end;
}

BytePieces RepeatedBytes::keep(std::string_view bytes) {
    constexpr size_t few = 1024;
    if (known_.size() > mostKnown_) {
        std::erase_if(known_, [](const auto& piece) { return piece.use_count() == 1; });
        mostKnown_ = std::max(few, 2 * known_.size());
    }
    BytePieces pieces;
    while (!bytes.empty()) {
        const std::string_view piece = bytes.substr(0, firstPiece(bytes));
        auto known = known_.find(piece);
        if (known == known_.end()) known = known_.insert(std::make_shared<const std::string>(piece)).first;
        pieces.push_back(*known);
        bytes.remove_prefix(piece.size());
    }
    pieces.shrink_to_fit();
    return pieces;
}

std::string RepeatedBytes::join(const BytePieces& pieces) {
    std::string bytes;
    for (const auto& piece : pieces)
        bytes += *piece;
    return bytes;
}
