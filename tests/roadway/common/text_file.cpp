#include "roadway/common/text_file.h"

#include "platform/files/files.h"
#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

using RvcWin32Utils::TextEncoding;
using Lines = std::vector<std::string>;

namespace {

Lines linesOf(const RvcFilename& name) {
    CxCStdioFile file(name, CxCStdioFile::Mode::read);
    file.detectEncoding();
    file.decodeEscapes = file.translateCrLf = true;
    Lines lines;
    while (auto line = file.ReadString())
        lines.push_back(*line);
    return lines;
}

} // namespace

TEST(TextFile, ReadsEachEncoding) {
    const ScratchFolder folder;
    struct Case {
        std::string bytes;
        Lines lines;
    };
    for (const auto& [bytes, lines] : {
             Case{"H\xF6he\r\n\n\\U+20AC\rx", {"Höhe", "", "€\rx"}},
             Case{"\xEF\xBB\xBFHöhe\r\n\\U+20AC\n", {"Höhe", "\\U+20AC"}},
             Case{std::string("\xFF\xFE\xF6\0\r\0\n\0x\0", 10), {"ö", "x"}},
             Case{std::string("\xFE\xFF\0\xF6\0\n\0x", 8), {"ö", "x"}},
             Case{std::string("\0\0\xFE\xFF\0\0\0x", 8), {}},
             Case{"", {}},
         })
        EXPECT_EQ(linesOf(folder.write("a.txt", bytes)), lines);
}

TEST(TextFile, AFolderIsNone) {
    const ScratchFolder folder;
    EXPECT_FALSE(CxCStdioFile(RvcFilename(folder.path().string()), CxCStdioFile::Mode::read).isOpen());
    EXPECT_EQ(linesOf(RvcFilename(folder.path().string())), Lines());
}

TEST(TextFile, LongLinesComeInPieces) {
    const ScratchFolder folder;
    CxCStdioFile file(folder.write("a.txt", "\xE4"
                                            "bcdef\ng"),
                      CxCStdioFile::Mode::read);
    EXPECT_EQ(file.ReadString(1), "");
    EXPECT_EQ(file.ReadString(5), "äbcd");
    EXPECT_EQ(file.ReadString(5), "ef\n");
    EXPECT_EQ(file.ReadString(5), "g");
    EXPECT_EQ(file.ReadString(5), "");
}

TEST(TextFile, WhatIsWrittenReachesTheDisk) {
    const ScratchFolder folder;
    {
        CxCStdioFile file(folder / "a.txt", CxCStdioFile::Mode::write);
        file.translateCrLf = true;
        EXPECT_TRUE(file.WriteString("Höhe\n"));
        EXPECT_TRUE(file.Flush());
        EXPECT_EQ(RvcWin32Utils::readFile(folder / "a.txt"), "H\xF6he\r\n");
        file.encoding = TextEncoding::utf8;
        file.WriteString("ö");
    }
    EXPECT_EQ(RvcWin32Utils::readFile(folder / "a.txt"), "H\xF6he\r\nö");
    EXPECT_FALSE(CxCStdioFile(folder / "missing\\a.txt", CxCStdioFile::Mode::write).isOpen());

    CxCStdioFile full("/dev/full", CxCStdioFile::Mode::write);
    full.WriteString("x");
    EXPECT_FALSE(full.Close());
}
