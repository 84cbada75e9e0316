/*
 * Compares MD5 over a list of files and SHA-1 over a string with published digests.
 */
#include "platform/files/digests.h"

#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

TEST(Digests, KnownValues) {
    const ScratchFolder folder;
    const RvcFilename a = folder.write("a", "message "), b = folder.write("b", "digest");
    // The files are hashed as one stream, "message digest"; below, a single unreadable file makes
    // the whole result empty.
    EXPECT_EQ(RvcWin32Utils::md5({a, b}), "f96b697d7cb7938d525a2f31aaf161d0");
    EXPECT_EQ(RvcWin32Utils::md5({}), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(RvcWin32Utils::md5({a, folder / "missing"}), "");
    EXPECT_EQ(RvcWin32Utils::sha1("abc"),
              (std::array<uint32_t, 5>{0xA9993E36, 0x4706816A, 0xBA3E2571, 0x7850C26C, 0x9CD0D89D}));
}
