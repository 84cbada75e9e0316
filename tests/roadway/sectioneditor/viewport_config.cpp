/*
 * Tests the style that gives each of the four viewports its kind of view: how the setter keeps a
 * kind from appearing twice, what it refuses, and how numbers filed by older versions are
 * converted when read.
 */
#include "roadway/sectioneditor/viewport_config.h"

#include "platform/host/db/database.h"
#include "roadway/module/host_program.h"

#include <gtest/gtest.h>

namespace {

using Config = RvcDbCSVViewportConfig;
using Kinds = std::array<uint32_t, 4>;

Kinds kindsOf(const Config& config) {
    return {config.getViewportType(1), config.getViewportType(2), config.getViewportType(3), config.getViewportType(4)};
}

TEST(SectionViewports, ShowEachKindOnce) {
    const LoadedModule module;
    CxDbDatabase drawing;
    EXPECT_TRUE(defaultStyle(styles::sectionViewports, &drawing, false).isNull());
    const auto config = open<Config>(defaultStyle(styles::sectionViewports, &drawing, true), Access::write);
    ASSERT_TRUE(config);
    EXPECT_EQ(kindsOf(*config), (Kinds{3, 5, 6, 9}));
    // Viewport 1 already shows the plan, kind 3, so the call succeeds and changes nothing.
    EXPECT_TRUE(config->setViewportType(1, Config::plan));
    EXPECT_EQ(kindsOf(*config), (Kinds{3, 5, 6, 9}));
    // The plan moves: viewport 2 gives up 5 for 3, and viewport 1, which had 3, is left with 0.
    EXPECT_TRUE(config->setViewportType(2, Config::plan));
    EXPECT_EQ(kindsOf(*config), (Kinds{0, 3, 6, 9}));
    // Viewports count from 1 to 4, and 4 is not a kind that can be set. Both refusals leave the
    // kinds alone.
    EXPECT_FALSE(config->setViewportType(5, Config::section));
    EXPECT_FALSE(config->setViewportType(1, 4));
    EXPECT_EQ(kindsOf(*config), (Kinds{0, 3, 6, 9}));
}

TEST(SectionViewports, UnderstandTheNumbersOfOldDrawings) {
    const LoadedModule module;
    const auto readFrom = [](uint16_t version) {
        Config old, read;
        for (uint32_t i = 0; const int32_t kind : {4, 5, 6, 3})
            setValue(old, 0x0D07F020 + i++, kind);
        std::string bytes;
        FieldList out(bytes, false, version);
        old.fields(out);
        FieldList in(bytes, true, version);
        read.fields(in);
        return kindsOf(read);
    };
    // Below version 921 the numbers 4, 5 and 6 are read as 5, 6 and 3, while 3 stays 3. Reading
    // does not remove the repeated 3.
    EXPECT_EQ(readFrom(920), (Kinds{5, 6, 3, 3}));
    EXPECT_EQ(readFrom(921), (Kinds{4, 5, 6, 3}));
}

} // namespace
