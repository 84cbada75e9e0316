// How the last run of a subassembly's code ended, and what the code asks of the rebuild.
#pragma once

#include <cstdint>
#include <string>

struct RvcSubassemblyRunStatus {
    enum Code : uint32_t {
        // Codes of the module, when code cannot be run
        macroFailed = 0x80040007, // a macro or a COM class has failed
        noMacroName = 0x80040008,
        noRoadwayState = 0x80040009,
        macroRequestFailed = 0x8004000A, // a macro does not tell its parameters
        codeFound = 0x80040011,          // no failure: the code lies elsewhere than the drawing says
        noComClass = 0x80040021,
        codeFailed = 0x80040022,
        noMacros = 0x80040028,
        codeVerified = 0x80040000,
        layoutScheme = 0x80040002, // no failure: the code asks for a scheme that explains the layout

        // Codes of subassembly code. The higher a stop code, the more it stops
        stopGroup = 0x8004000B,       // stops the rest of the group, and what hangs from the subassembly
        stopGroupToo = 0x8004000C,    // does the same
        stopStation = 0x8004000D,     // stops the offset baselines at the station as well
        stopBaseline = 0x8004000E,    // stops the regions that follow on the baseline as well
        stopBaselineToo = 0x8004000F, // does the same
        stopDependents = 0x80040023,  // stops only what hangs from the subassembly
        repeatSubassembly = 0x80040024,
        repeatAssembly = 0x80040025,
        repeatRegion = 0x80040026,
        repeatBaseline = 0x80040027,
    };

    uint32_t code = 0;     // 0: all went well; else 0x8004....
    uint32_t severity = 1; // 1 information, 2 warning, 3 error
    std::string message, detail;
    bool reported = false; // to the event log

    /// Whether the code is one of the five stop codes, `lowest` or a higher one.
    bool stops(Code lowest) const { return code >= lowest && code <= stopBaselineToo; }
    bool stopsDependents() const { return code == stopDependents || stops(stopGroup); }

    /// Whether the code could not be run at all, or not to its end.
    bool lacksCode() const {
        return (code >= macroFailed && code <= macroRequestFailed) || code == noComClass || code == codeFailed ||
               code == noMacros;
    }
    /// Whether the run has failed, so that its cross-section is not to be shown.
    bool hasFailed() const { return code != 0 && code != codeVerified && code != codeFound && code != layoutScheme; }

    /// Adds another run. Several runs have one status together: that of the run which asks the most of the rebuild, or
    /// of the first one among equals. A run that asks for nothing does not take back what an earlier one asked for.
    void add(const RvcSubassemblyRunStatus& other) {
        if (other.reach() > reach()) *this = other;
    }

    bool operator==(const RvcSubassemblyRunStatus&) const = default;

private:
    /// How far the rebuild has to follow what the code asks for.
    int reach() const {
        switch (code) {
        case 0: return 0;
        case stopStation: return 2;
        case repeatRegion: return 3;
        case stopBaseline:
        case stopBaselineToo: return 4;
        case repeatBaseline: return 5;
        default: return 1; // the assembly sees to it
        }
    }
};
