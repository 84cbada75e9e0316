/*
 * Folder variables are listed for a drawing name, and their use in written paths is counted. The
 * list depends on the extension and ends with the drawing's own folder if there is a drawing.
 */
#include "roadway/codefiles/folder_variables.h"

#include "platform/common/usage.h"

#include <gtest/gtest.h>

TEST(FolderVariables, ThoseOfADrawingEndWithItsFolder) {
    const auto names = [](const std::string& drawing) {
        std::string all;
        // Joins the names in list order, so the comparisons below check the order too.
        for (const auto& variable : makeFolderVariableList(drawing))
            all += variable.name + " ";
        return all;
    };
    EXPECT_EQ(names(""), "RVCCONTENT_DIR MORVANE_DOCS USERPROFILE ");
    EXPECT_EQ(names("C:\\Jobs\\Road.DWG"), "RVCCONTENT_DIR MORVANE_DOCS USERPROFILE DRAWING_DIR ");
    EXPECT_EQ(names("main.road"), names("C:\\Jobs\\Road.DWG"));
    // Another extension empties the whole list, even of the variables that need no drawing.
    EXPECT_EQ(names("C:\\Jobs\\Road.dxf"), "");
    EXPECT_EQ(makeFolderVariableList("C:\\Jobs\\Road.dwg").back().folder.text(), "C:\\Jobs");
}

TEST(FolderVariables, AreCountedWhenPathsAreWrittenAgainstThem) {
    const auto counted = [](const std::vector<std::string>& forms, int counter) {
        // Counters go on from earlier tests, so only the difference tells anything.
        const int64_t before = usageOf(UsageGroup::paths, counter);
        recordPathVariableUsage(forms, "C:\\Jobs\\Lane.dll");
        return usageOf(UsageGroup::paths, counter) - before;
    };
    EXPECT_EQ(counted({"%DRAWING_DIR%\\Lane.dll", "%USERPROFILE%\\Jobs\\Lane.dll"}, 64), 1);
    // A path without any variable form is counted as well, under a counter of its own.
    EXPECT_EQ(counted({}, 66), 1);
}
