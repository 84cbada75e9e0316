#include "platform/common/guid.h"

#include <algorithm>
#include <stdexcept>
#include <unistd.h>

namespace {

/// Which byte each pair of digits shows, and -1 for a dash.
constexpr int textOrder[] = {3, 2, 1, 0, -1, 5, 4, -1, 7, 6, -1, 8, 9, -1, 10, 11, 12, 13, 14, 15};

std::string written(const Guid& guid, const char* digits) {
    std::string text;
    for (const int byte : textOrder) {
        if (byte < 0) {
            text += '-';
            continue;
        }
        text += digits[guid.bytes[byte] >> 4];
        text += digits[guid.bytes[byte] & 15];
    }
    return text;
}

int digitValue(char digit) {
    if (digit >= '0' && digit <= '9') return digit - '0';
    const char lower = static_cast<char>(digit | 0x20);
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

} // namespace

Guid Guid::create() {
    // The system is asked for many at once, since the question takes longer than all the rest. std::random_device may
    // ask the processor, which takes a hundred times as long when other threads do so too.
    thread_local std::array<Guid, 16> stock;
    thread_local size_t left = 0;
    if (left == 0) {
        if (getentropy(stock.data(), sizeof stock) != 0) throw std::runtime_error("There are no random numbers.");
        left = stock.size();
    }
    Guid guid = stock[--left];
    guid.bytes[7] = static_cast<uint8_t>((guid.bytes[7] & 0x0F) | 0x40); // version 4: random
    guid.bytes[8] = static_cast<uint8_t>((guid.bytes[8] & 0x3F) | 0x80);
    return guid;
}

std::optional<Guid> Guid::parse(std::string_view text) {
    if (text.size() != 38 || text.front() != '{' || text.back() != '}') return std::nullopt;
    Guid guid;
    size_t at = 1;
    for (const int byte : textOrder) {
        if (byte < 0) {
            if (text[at++] != '-') return std::nullopt;
            continue;
        }
        const int high = digitValue(text[at]), low = digitValue(text[at + 1]);
        if (high < 0 || low < 0) return std::nullopt;
        guid.bytes[byte] = static_cast<uint8_t>(high << 4 | low);
        at += 2;
    }
    return guid;
}

std::string Guid::text() const { return '{' + written(*this, "0123456789ABCDEF") + '}'; }

std::string Guid::plainText() const { return written(*this, "0123456789abcdef"); }
