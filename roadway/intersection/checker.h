// Checks whether the lines of an intersection still follow the rules that they were made by.
//
// Every edge keeps its distance from the road and its profile its slope, and the profile of a curb return joins those
// of the edges. Each deviation is one line of text; nothing in the drawing changes. Only other modules run the checks.
#pragma once

#include "platform/common/status.h"
#include "platform/host/db/object_id.h"

#include <string>
#include <vector>

class RvcDbAlignment;
class RvcDbVAlignment;

class RvcIntersectionChecker {
public:
    enum CheckMode : int32_t {
        kCheckAll = 0, // of an intersection
        kCheckOffsetAlignment = 1,
        kCheckOffsetProfile = 2,
        kCheckCurbReturnAlignment = 3, // there is no rule for these
        kCheckCurbReturnProfile = 4,
    };
    struct CheckMessage {
        int32_t code = 0;
        std::string text;
    };

    RvcIntersectionChecker(CheckMode mode, double tolerance) : mode_(mode), tolerance_(tolerance) {}

    CxDbObjectId object; // an intersection, or a single line; see the mode
    /// Runs the checks that the mode asks for. eInvalidInput: something was found.
    Crvx::ErrorStatus run();
    const std::vector<CheckMessage>& results() const { return results_; }
    void reset();

    // Functions that do a single check each, and append to the results. A line that does not open has no results
    void checkOffsetHA(CxDbObjectId alignment);
    void checkOffsetVA(CxDbObjectId profile);
    void checkCurbReturnVA(CxDbObjectId profile);

private:
    CheckMode mode_;
    double tolerance_;
    std::vector<CheckMessage> results_;
};
