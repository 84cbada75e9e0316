// Transitions as a table that people edit in a spreadsheet.
//
//     Version 1.0
//     Transition Set Name,Comment,Subassembly,...,Parameter,Start Station,Start Value,...,Side
//     "Bus bay","","Lane","0","0","Width",100.000000,3.500000,120.000000,6.500000,Linear,Right
//     ,,,,,,120.000000,6.500000,150.000000,3.500000,Linear,Right
//
// A row without a name is a further transition of the group above it, so that a group without one is called by what it
// drives. Baselines, GUIDs and region bindings are not in the table.
#pragma once

#include "roadway/transitions/transition_json.h"

/// Why a row was not taken over, or the whole table.
struct RvcTransitionCsvError {
    enum Code : int32_t {
        none = 0,
        shortRow = 2,
        shortFirstRow = 3,
        noName = 4,
        noSubassembly = 5,
        unknownSubassembly = 6,
        unknownParameter = 7,
        noNumber = 8, // or no whole number, where the parameter is one
        textInFurtherRow = 9,
        endsBeforeStart = 10,
        unknownType = 11,
        unknownSide = 12,
        missingColumn = 13, // fatal, like the next two
        columnTwice = 14,
        noVersion = 15,
        otherSide = 16, // the first transition of the group lies on the other side
        openQuotes = 17,
        tooManyRows = 18, // fatal, like the next one
        otherSeparator = 19,
    };
    int32_t line = 0, column = 0; // from 1; as they stand in the file
    int32_t code = none;

    /// The error as a text for people.
    std::string message() const;
    explicit operator bool() const { return code != none; }
    bool operator==(const RvcTransitionCsvError&) const = default;
};

/// What a table calls a group.
std::string nameInTable(const RvcCorridorTransitionGroup& group);

class RvcCorridorTransitionDataCodecCsv : public RvcCorridorTransitionDataCodec {
public:
    /// Reads what can drive these subassemblies, as the regions of a baseline have them.
    explicit RvcCorridorTransitionDataCodecCsv(const CxDbObjectIdArray& subassemblies);
    /// Writes as many decimals as the drawing shows, and never less than six.
    explicit RvcCorridorTransitionDataCodecCsv(const CxDbDatabase* drawing);

    int32_t stationPrecision = -1, valuePrecision = -1; // decimals; -1: six

    /// Reads a table in UTF-8, or in the encoding that a mark at the beginning names; what is neither counts as ANSI.
    /// The groups are replaced unless there is a fatal error.
    bool decode(std::string_view text) override;
    RvcTransitionCsvError fatalError;
    std::vector<RvcTransitionCsvError> errors; // ordered by their lines

    std::string encode(bool pretty = false) const override;

    /// The parameters that can be driven, by the name of a subassembly or of its code.
    using Parameters = std::map<std::string, std::map<std::string, ParamType, std::less<>>, std::less<>>;

    // ---- What only other modules call
    /// The table as the bytes of a file, with a mark at the beginning.
    std::string writeUtf8() const;

private:
    Parameters paramsBySaName_, paramsBySaClassName_;
};
