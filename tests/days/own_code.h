// Subassembly code of the user's own, in a file that he replaces now and then.
#pragma once

#include "tests/support/scratch_folder.h"

/// The file, for one day. While there is one, subassemblies can run the class "Own" from it.
class OwnCode {
public:
    OwnCode();

    static RvcFilename file();
    /// Writes another version of the file, which draws otherwise. Says which one.
    static std::string replace();
    /// Removes the file until it is written again.
    static std::string takeAway();

private:
    ScratchFolder folder_;
};
