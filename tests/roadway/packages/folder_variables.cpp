#include "roadway/packages/folder_variables.h"

#include <gtest/gtest.h>

TEST(FolderVariables, ThoseOfADrawingEndWithItsFolder) {
    const auto names = [](const std::string& drawing) {
        std::string all;
        for (const auto& variable : makeFolderVariableList(drawing))
            all += variable.name + " ";
        return all;
    };
    EXPECT_EQ(names(""), "RVCCONTENT_DIR MORVANE_DOCS USERPROFILE ");
    EXPECT_EQ(names("C:\\Jobs\\Road.DWG"), "RVCCONTENT_DIR MORVANE_DOCS USERPROFILE DRAWING_DIR ");
    EXPECT_EQ(names("C:\\Jobs\\Road.dxf"), "");
    EXPECT_EQ(makeFolderVariableList("C:\\Jobs\\Road.dwg").back().folder.text(), "C:\\Jobs");
}
