// Digests of files and bytes.
#pragma once

#include "platform/files/filename.h"

#include <array>
#include <cstdint>
#include <vector>

namespace RvcWin32Utils {

/// One digest over the contents of the files in order: 32 lower-case hexadecimal digits; empty when one cannot be read.
/// Drawings store and compare it: its form never changes.
std::string md5(const std::vector<RvcFilename>& files);

/// The digest of the bytes: the words h0 to h4 of FIPS 180-4.
std::array<uint32_t, 5> sha1(std::string_view bytes);

} // namespace RvcWin32Utils
