/*
 * Passes the module's JSON work on to the qjx library, and derives GUIDs from what identifies
 * objects in a drawing.
 */
#include "roadway/common/json_text.h"

#include "platform/common/text_reading.h"
#include "platform/files/digests.h"
#include "platform/host/db/database.h"

qjx::Dom parseJsonFromString(std::string_view text) { return qjx::FromString(text); }

std::string jsonToString(const qjx::Dom& value, bool pretty) { return qjx::ToJson(value, pretty); }

qjx::Dom jsonFromUtf8(std::string_view text) { return std::string(text); }

std::string jsonStringToCString(const qjx::Dom& value) { return qjx::asString(value); }

void guidToJson(qjx::Dom& value, const Guid& guid) { value = guid.text(); }

// A value that is no text arrives here as "", which is no GUID either.
std::optional<Guid> guidFromString(const qjx::Dom& value) { return Guid::parse(qjx::asString(value)); }

CxDbObjectId objectIdFromJsonHandle(const qjx::Dom& value, const CxDbDatabase& drawing) {
    return drawing.getCxDbObjectId(CxDbHandle{static_cast<uint64_t>(qjx::asInt(value))});
}

Guid makeNameBasedGuid(const CxDbDatabase& drawing, const CxDbObjectIdArray& objects,
                       const std::vector<uint32_t>& numbers) {
    using RvcWin32Utils::TextEncoding;
    // The fingerprint and the handles go in as UTF-16, the numbers below as single-byte digits.
    // Another encoding or order would give the same objects other GUIDs.
    std::string stream = RvcWin32Utils::encode(drawing.getFingerprintGuid(), TextEncoding::utf16le);
    for (const CxDbObjectId object : objects)
        stream += RvcWin32Utils::encode(object.handle().getIntoAsciiBuffer(), TextEncoding::utf16le);
    for (const uint32_t number : numbers)
        stream += std::to_string(number);

    // The first four words, each with its lowest byte first.
    const auto words = RvcWin32Utils::sha1(stream);
    Guid guid;
    // Byte 6, for example, comes from word 6 / 4 = 1, shifted right by 8 * 2 = 16 bits. A word
    // 0x12345678 becomes the bytes 78 56 34 12.
    for (size_t i = 0; i < guid.bytes.size(); ++i)
        guid.bytes[i] = static_cast<uint8_t>(words[i / 4] >> 8 * (i % 4));
    return guid;
}
