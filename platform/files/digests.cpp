#include "platform/files/digests.h"

#include "platform/common/text.h"
#include "platform/files/files.h"

#include <fstream>
#include <md5.h>
#include <sha1.h>

std::string RvcWin32Utils::md5(const std::vector<RvcFilename>& files) {
    MD5_CTX digest;
    MD5Init(&digest);
    std::array<char, 1 << 16> block;
    for (const RvcFilename& file : files) {
        if (!fileExists(file)) return {};
        std::ifstream stream(file.local(), std::ios::binary);
        while (stream.read(block.data(), block.size()) || stream.gcount() > 0)
            MD5Update(&digest, reinterpret_cast<const uint8_t*>(block.data()), static_cast<size_t>(stream.gcount()));
        if (!stream.eof()) return {};
    }
    std::array<uint8_t, MD5_DIGEST_LENGTH> bytes;
    MD5Final(bytes.data(), &digest);
    std::string text;
    for (const uint8_t byte : bytes)
        text += formatText("%02x", byte);
    return text;
}

std::array<uint32_t, 5> RvcWin32Utils::sha1(std::string_view bytes) {
    SHA1_CTX digest;
    SHA1Init(&digest);
    SHA1Update(&digest, reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
    std::array<uint8_t, SHA1_DIGEST_LENGTH> result;
    SHA1Final(result.data(), &digest);
    std::array<uint32_t, 5> words{};
    for (size_t i = 0; i < result.size(); ++i)
        words[i / 4] = words[i / 4] << 8 | result[i];
    return words;
}
