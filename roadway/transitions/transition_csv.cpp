/*
 * Turns a comma-separated table into transition groups and groups into such a table. Reading
 * decodes the bytes, splits them into rows, checks a version row and a header row, then builds
 * groups row by row: a row with a set name begins a group, and rows without one add transitions to
 * it. A bad row goes into the list of errors and reading goes on, while a bad version or header or
 * too many rows stop it and leave the former groups in place. Rows are checked against the
 * parameters of known subassemblies, which must be gathered before a table is decoded.
 */
#include "roadway/transitions/transition_csv.h"

#include "platform/alignments/station_list.h"
#include "platform/attributes/attribute.h"
#include "platform/common/text.h"
#include "platform/common/text_reading.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "roadway/common/texts.h"
#include "roadway/transitions/driven_subassemblies.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <limits>

using Group = RvcCorridorTransitionGroup;
using Transition = RvcCorridorTransition;
using Error = RvcTransitionCsvError;
using Parameters = RvcCorridorTransitionDataCodecCsv::Parameters;

namespace {

// The values index both columnNames and places_. The first ten columns must be in a file; lock and
// nameType follow them, so that a check of the first ten entries leaves these two out.
enum Column { setName, comment, subassembly, parameter, startStation, startValue, endStation, endValue, type, side };
enum OptionalColumn { lock = 10, nameType, columnCount };
constexpr size_t requiredColumns = 10;
constexpr std::string_view columnNames[columnCount]{
    "Transition Set Name", "Comment",   "Subassembly",     "Parameter", "Start Station", "Start Value",
    "End Station",         "End Value", "Transition Type", "Side",      "Lock",          "Subassembly Name Type"};
// The order in the written file differs from that of the enumeration, which is harmless because
// reading finds columns by their names. encode() relies on two things here: side comes last, as it
// ends the header line, and exactly five columns stand before parameter.
constexpr int writtenColumns[]{setName,      comment,    subassembly, nameType, lock, parameter,
                               startStation, startValue, endStation,  endValue, type, side};

// The place of a name is cast to RvcTransitionType and back, so the order must follow the numbers
// of that enumeration. The same holds for sideNames and RvcTransitionSide.
constexpr std::string_view typeNames[]{"Linear",       "Bay Taper",     "Cubic In",         "Cubic Out",
                                       "Parabolic In", "Parabolic Out", "Reverse Parabolic"};
constexpr std::string_view sideNames[]{"Right", "Left", "No Side"};
constexpr std::string_view versionPrefix = "Version ";

// A value outside the list gives an empty name; a negative one becomes a huge size_t and ends up
// there too.
template <class Names, class Value> std::string_view nameOf(const Names& names, Value value) {
    const auto place = static_cast<size_t>(value);
    return place < std::size(names) ? names[place] : std::string_view();
}
/// The place of a name in a list; letter case does not count.
template <class Names> std::optional<size_t> placeOf(const Names& names, std::string_view name) {
    const auto found = std::ranges::find_if(names, [&](std::string_view each) { return sameText(each, name); });
    return found == std::end(names) ? std::nullopt : std::optional<size_t>(found - std::begin(names));
}

/// Reads a number: digits with at most one full stop among them, and a sign in front.
std::optional<double> numberFrom(std::string_view text) {
    // The sign is taken off first so that the check below can refuse all but digits and full
    // stops: "-12.5" gives -12.5, while "1e3", "inf" and "--5" give nothing.
    const bool isNegative = text.starts_with('-');
    if (isNegative || text.starts_with('+')) text.remove_prefix(1);
    if (text.find_first_not_of("0123456789.") != std::string_view::npos) return {};
    const auto number = RvcWin32Utils::numberFrom<double>(text);
    return number && isNegative ? -*number : number;
}

/// The rows of a table, one after the other, without those that say nothing.
class Rows {
public:
    // Only a view is kept, so the text must outlive this object.
    explicit Rows(std::string_view text) : text_(text) {}

    struct Row {
        int32_t line = 0;
        std::vector<std::string> fields;
        bool isBroken = false; // its quotes stay open
    };
    std::optional<Row> next() {
        while (!text_.empty()) {
            const size_t end = std::min(text_.find('\n'), text_.size());
            const std::string_view line = text_.substr(0, end);
            text_.remove_prefix(std::min(end + 1, text_.size()));
            ++line_;
            auto fields = RvcWin32Utils::splitCsv(line);
            if (!fields) return Row{line_, {}, true};
            if (!std::ranges::all_of(*fields, &std::string::empty)) return Row{line_, std::move(*fields)};
        }
        return {};
    }
    // The line read last, also when next() found no further row; an error about a missing header
    // needs it.
    int32_t line() const { return line_; }

private:
    std::string_view text_;
    int32_t line_ = 0;
};

// Without an encoding mark the file is first taken as UTF-8. If decoding yields replacement
// characters that the file itself does not contain, it was not UTF-8 and is decoded again as ANSI.
// A file that really has such a character stays UTF-8.
std::string textOf(std::string_view file) {
    using namespace RvcWin32Utils;
    const EncodingMark mark = encodingMark(file, TextEncoding::utf8);
    file.remove_prefix(mark.length);
    constexpr std::string_view noText = "\uFFFD";
    std::string text = decode(file, mark.encoding);
    const bool isAnsi = mark.length == 0 && text.find(noText) != text.npos && file.find(noText) == file.npos;
    return isAnsi ? decode(file, TextEncoding::ansi) : text;
}

// Serves for one table only: read() does not reset the column places or the present group. group_
// points to the last element of the caller's list, so nothing else may change that list during
// reading, and row_ is valid only while its row is handled.
class Reader {
public:
    Reader(const Parameters& bySaName, const Parameters& byClassName, std::vector<Error>& errors)
        : parameters_{bySaName, byClassName},
          errors_(errors) {
        places_.fill(noPlace);
    }

    /// Reads the table into groups; gives the error that stopped it.
    Error read(std::string_view text, RvcCorridorTransitionGroupVector& groups) {
        constexpr size_t mostRows = StationList::most; // a corridor of so many stations is never built
        Rows rows(text);
        const auto first = rows.next();
        // A table with semicolons or tabs would fail here with a misleading message about the
        // version, so that case gets its own error. If its first line is just "Version 1.0", it
        // passes, and the same test on the header row finds it.
        if (const Error error = checkVersion(first))
            return isOneColumn(first) ? Error{1, 1, Error::otherSeparator} : error;
        const auto header = rows.next();
        if (const Error error = readHeader(header, rows.line()))
            return isOneColumn(header) ? Error{rows.line(), 1, Error::otherSeparator} : error;
        size_t count = 0;
        while (const auto row = rows.next()) {
            if (++count > mostRows) return {row->line, 1, Error::tooManyRows};
            readRow(*row, groups);
        }
        // A group is otherwise ended by the row that begins the next one; the last group has no
        // such row.
        endGroup();
        return {};
    }

private:
    static constexpr size_t noPlace = std::numeric_limits<size_t>::max();
    using Row = Rows::Row;

    /// Whether what should be columns stands in one: something else than commas is between them.
    static bool isOneColumn(const std::optional<Row>& row) {
        return row && row->fields.size() == 1 && row->fields[0].find_first_of(";\t") != std::string::npos;
    }

    static Error checkVersion(const std::optional<Row>& row) {
        if (!row || row->isBroken) return {1, 1, Error::noVersion};
        // There is always a field to find, since next() passes over rows with nothing but empty
        // fields and a broken row has already returned. For ",Version 1.0" it is the second field,
        // and an error would name column 2.
        const auto field = std::ranges::find_if_not(row->fields, &std::string::empty);
        const std::string text = RvcWin32Utils::normalised(*field);
        const bool isReadable = text.starts_with(versionPrefix) &&
                                RvcTransitionCodecVersion::fromString(text.substr(versionPrefix.size())).isReadable();
        const auto column = static_cast<int32_t>(field - row->fields.begin()) + 1;
        return isReadable ? Error() : Error{row->line, column, Error::noVersion};
    }

    // Columns may stand in any order and unknown ones are ignored. A header with open quotes has
    // no fields and so counts as lacking columns.
    Error readHeader(const std::optional<Row>& row, int32_t line) {
        if (!row || row->fields.size() < requiredColumns) return {line, 1, Error::missingColumn};
        for (size_t place = 0; place < row->fields.size(); ++place) {
            const auto column = placeOf(columnNames, row->fields[place]);
            if (!column) continue;
            if (places_[*column] != noPlace) return {line, static_cast<int32_t>(place) + 1, Error::columnTwice};
            places_[*column] = place;
        }
        const bool isComplete =
            std::find(places_.begin(), places_.begin() + requiredColumns, noPlace) == places_.begin() + requiredColumns;
        return isComplete ? Error() : Error{line, 1, Error::missingColumn};
    }

    void readRow(const Row& row, RvcCorridorTransitionGroupVector& groups) {
        row_ = &row;
        // The first row begins a group even without a name, so that canBeginGroup() reports the
        // missing name instead of the row being dropped in silence.
        const bool isFirst = std::exchange(isAtStart_, false) || !field(setName).empty();
        if (row.isBroken) {
            errors_.push_back({row.line, 1, Error::openQuotes});
            endGroup();
            group_ = nullptr; // nobody knows whose rows follow
        } else if (isFirst) {
            endGroup();
            // After a refused first row the rows that continue it are skipped without errors of
            // their own, until a row with a name comes. If only the transition is refused below,
            // the group stays and can take further rows.
            group_ = canBeginGroup() ? &groups.emplace_back(makeGroup()) : nullptr;
            if (!group_) return;
            if (auto transition = readTransition()) group_->transitions.push_back(std::move(*transition));
        } else if (group_)
            addTransition();
    }

    // noPlace is greater than any number of fields, so a column that the file lacks reads as
    // empty, just like one beyond the end of a short row. The view points into the row; what must
    // last longer has to be copied.
    std::string_view field(size_t column) const {
        return places_[column] < row_->fields.size() ? row_->fields[places_[column]] : std::string_view();
    }
    bool isShort() const {
        return std::any_of(places_.begin(), places_.begin() + requiredColumns,
                           [&](size_t place) { return place >= row_->fields.size(); });
    }
    // Returns false so that callers can refuse and return in one statement. The column must be one
    // that the header has, since its place becomes part of the error.
    bool refuse(Error::Code code, size_t column) {
        errors_.push_back({row_->line, static_cast<int32_t>(places_[column]) + 1, code});
        return false;
    }

    // Also sets driven_, which readTransition() and addTransition() use, so it has to succeed
    // before either is called. An empty parameter is accepted here, as further rows can name their
    // own.
    bool canBeginGroup() {
        if (isShort()) {
            errors_.push_back({row_->line, 1, Error::shortFirstRow});
            return false;
        }
        if (field(setName).empty()) return refuse(Error::noName, setName);
        if (field(subassembly).empty()) return refuse(Error::noSubassembly, subassembly);
        // The flag is the index: 0 looks among the names of subassemblies, 1 among those of their
        // code.
        const Parameters& known = parameters_[isNamedByCode()];
        const auto found = known.find(field(subassembly));
        if (found == known.end()) return refuse(Error::unknownSubassembly, subassembly);
        driven_ = &found->second;
        return field(parameter).empty() || driven_->contains(field(parameter)) ||
               refuse(Error::unknownParameter, parameter);
    }
    bool isNamedByCode() const { return RvcWin32Utils::leadingInteger(field(nameType)) == 1; }

    Group makeGroup() {
        Group group;
        group.name = field(setName);
        group.comment = field(comment);
        group.saName = field(subassembly);
        group.nameType = isNamedByCode() ? Group::NameType::code : Group::NameType::subassembly;
        group.stationLock = RvcWin32Utils::leadingInteger(field(lock)) == 1;
        groupParameter_ = field(parameter);
        return group;
    }

    /// Adds a further transition to the present group. False: the row is refused.
    bool addTransition() {
        if (isShort()) return refuse(Error::shortRow, setName);
        for (const Column column : {comment, subassembly})
            if (!field(column).empty()) return refuse(Error::textInFurtherRow, column);
        if (!field(parameter).empty() && !driven_->contains(field(parameter)))
            return refuse(Error::unknownParameter, parameter);
        auto transition = readTransition();
        if (!transition) return false;
        // All transitions of a group have the side of the first one that was accepted. If the
        // first row's own transition was refused, the next good row sets the side.
        if (!group_->transitions.empty() && group_->transitions[0].saSide != transition->saSide)
            return refuse(Error::otherSide, side);
        group_->transitions.push_back(std::move(*transition));
        return true;
    }

    std::optional<Transition> readTransition() {
        const auto refused = [&](Error::Code code, Column column) {
            refuse(code, column);
            return std::nullopt;
        };
        // Empty stations and values stay unset, and a row without a parameter takes that of the
        // group's first row. When the parameter is empty too, values are kept as real numbers.
        Transition transition;
        transition.param = field(parameter).empty() ? groupParameter_ : field(parameter);
        const auto known = driven_->find(transition.param);
        const bool isWhole = known != driven_->end() && known->second == ParamType::integer;
        for (const Column column : {startStation, startValue, endStation, endValue}) {
            if (field(column).empty()) continue;
            const auto number = numberFrom(field(column));
            if (!number) return refused(Error::noNumber, column);
            if (column == startStation || column == endStation) {
                (column == startStation ? transition.startStation : transition.endStation) = number;
                continue;
            }
            RvcCorridorTransitionValue value(*number);
            if (isWhole) {
                // The range is checked before the cast, which is undefined for a double that does
                // not fit. "3.0" is accepted as 3, whereas "2.5" and 2147483648 are refused; so is
                // -2147483648, because the check uses the absolute value.
                if (std::abs(*number) > std::numeric_limits<int32_t>::max() || std::trunc(*number) != *number)
                    return refused(Error::noNumber, column);
                value = static_cast<int32_t>(*number);
            }
            (column == startValue ? transition.startValue : transition.endValue) = value;
        }
        // Equal stations pass, and so does a transition that lacks one of them.
        if (transition.startStation && transition.endStation && *transition.endStation < *transition.startStation)
            return refused(Error::endsBeforeStart, endStation);

        // An empty type means linear, the first name. The side has no such default and must be
        // given.
        const auto curve = field(type).empty() ? std::optional<size_t>(0) : placeOf(typeNames, field(type));
        if (!curve) return refused(Error::unknownType, type);
        transition.transitionType = static_cast<RvcTransitionType>(*curve);
        const auto which = placeOf(sideNames, field(side));
        if (!which) return refused(Error::unknownSide, side);
        transition.saSide = static_cast<RvcTransitionSide>(*which);
        return transition;
    }

    /// Ends a group, which gets an empty transition when it has none.
    void endGroup() {
        // encode() writes a row per transition, so a group with none would vanish from a table;
        // the empty one also keeps the parameter.
        if (group_ && group_->transitions.empty()) group_->transitions.emplace_back().param = groupParameter_;
    }

    // These are copies, and driven_ points into them, so it stays valid as long as the reader.
    const Parameters parameters_[2]; // by names of subassemblies, and by those of their code
    std::vector<Error>& errors_;
    std::array<size_t, columnCount> places_; // of the columns in the file

    const Row* row_ = nullptr;
    bool isAtStart_ = true;
    Group* group_ = nullptr; // null: its first row was refused
    const Parameters::mapped_type* driven_ = nullptr;
    std::string groupParameter_; // of the group's first row
};

constexpr int32_t fewestDecimals = 6; // with fewer, a table that nobody has edited would move transitions

void writeNumber(std::string& text, std::optional<double> number, int32_t decimals) {
    // Enough for any double: the largest has 309 digits before the full stop, to which come a
    // sign, the full stop and at most 15 decimals.
    char digits[400];
    const int32_t precision = decimals < 0 ? fewestDecimals : std::min(decimals, 15);
    // A missing or infinite number leaves the cell empty, but the comma below is written all the
    // same to keep later cells in their columns. Fixed notation has no exponent, which
    // numberFrom() would refuse.
    if (number && std::isfinite(*number))
        text.append(digits, std::to_chars(digits, std::end(digits), *number, std::chars_format::fixed, precision).ptr);
    text += ',';
}

/// Writes a field in quotes; a line break becomes a blank, for a row is a line.
void writeText(std::string& text, std::string_view field) {
    text += '"';
    for (const char c : field) {
        // Quotes within a field are doubled, so that 6" pipe becomes "6"" pipe" and does not end
        // the field early.
        if (c == '"') text += '"';
        text += c == '\n' || c == '\r' ? ' ' : c;
    }
    text += "\",";
}

} // namespace

std::string RvcTransitionCsvError::message() const {
    constexpr ResourceText place{1849};
    // The code is added to this number, so the texts in the resources must stand in the order of
    // the error codes.
    constexpr int32_t firstText = 1850; // those of the codes follow each other
    return resourceText(place, line, column, resourceText({firstText + code}));
}

// A group without a name needs one in the table, since a row with an empty name would continue the
// group above. With the subassembly "Lane" and the parameter "Width" it is "Lane, Width", which it
// then has as its name when read back.
std::string nameInTable(const RvcCorridorTransitionGroup& group) {
    return group.name.empty() ? group.saName + ", " + group.parameterAt(0) : group.name;
}

// Subassemblies of the same name share one entry, which gathers the parameters of all of them.
// Those without parameters add nothing, so a table that names only such a one is refused as
// unknown.
RvcCorridorTransitionDataCodecCsv::RvcCorridorTransitionDataCodecCsv(const CxDbObjectIdArray& subassemblies) {
    for (const CxDbObjectId id : subassemblies) {
        const auto parameters = getTransitionParameters(id);
        if (!parameters || parameters->empty()) continue;
        auto& byName = paramsBySaName_[describeSubassembly(id, false).name];
        auto& byClassName = paramsBySaClassName_[describeSubassembly(id, true).name];
        for (const auto& [name, parameter] : *parameters) {
            byName.emplace(name, parameter.type);
            byClassName.emplace(name, parameter.type);
        }
    }
}

// Takes only the precisions and fills no parameter tables, so it suits writing. Coarser settings
// are raised: 3 decimals become 6, while 8 stay 8.
RvcCorridorTransitionDataCodecCsv::RvcCorridorTransitionDataCodecCsv(const CxDbDatabase* drawing) {
    if (!drawing) return;
    const auto decimals = [&](FormatGroup group) {
        const CxDbObjectId settings = commandSettings(const_cast<CxDbDatabase*>(drawing), "", false);
        return valueFormat(formatAttribute(group, FormatItem::unit), settings).precision;
    };
    stationPrecision = std::max(decimals(FormatGroup::station), fewestDecimals);
    valuePrecision = std::max(decimals(FormatGroup::distance), fewestDecimals);
}

// True means that the table could be read as a whole; single rows may still have been refused, so
// callers have to look at errors as well. Splitting by parameter waits until all rows are in,
// because further rows may name other parameters than the first.
bool RvcCorridorTransitionDataCodecCsv::decode(std::string_view file) {
    RvcCorridorTransitionGroupVector read;
    errors.clear();
    fatalError = Reader(paramsBySaName_, paramsBySaClassName_, errors).read(textOf(file), read);
    if (fatalError) return false;
    normalizeTransitionGroups(read);
    groups = std::move(read);
    return true;
}

std::string RvcCorridorTransitionDataCodecCsv::encode(bool /*pretty*/) const {
    std::string text(versionPrefix);
    text += RvcTransitionCodecVersion::current.toString() + "\n";
    for (const int column : writtenColumns)
        text += std::string(columnNames[column]) + (column == side ? "\n" : ",");
    for (const Group& group : groups)
        for (const Transition& transition : group.transitions) {
            // Compares addresses, so the loop must go through the transitions by reference.
            const bool isFirst = &transition == &group.transitions[0];
            if (isFirst) {
                writeText(text, nameInTable(group));
                writeText(text, group.comment);
                writeText(text, group.saName);
                writeText(text, group.nameType == Group::NameType::code ? "1" : "0");
                writeText(text, group.stationLock ? "1" : "0");
            } else
                text += ",,,,,";
            // The parameter is left out where it equals the first one's, which readTransition()
            // fills in again.
            if (isFirst || transition.param != group.parameterAt(0))
                writeText(text, transition.param);
            else
                text += ',';
            const auto asDouble = [](const auto& value) {
                return value ? std::optional<double>(value->asDouble()) : std::nullopt;
            };
            writeNumber(text, transition.startStation, stationPrecision);
            writeNumber(text, asDouble(transition.startValue), valuePrecision);
            writeNumber(text, transition.endStation, stationPrecision);
            writeNumber(text, asDouble(transition.endValue), valuePrecision);
            text.append(nameOf(typeNames, transition.transitionType)).append(",");
            text.append(nameOf(sideNames, transition.saSide)).append("\n");
        }
    return text;
}

// With the mark in front textOf() need not guess the encoding.
std::string RvcCorridorTransitionDataCodecCsv::writeUtf8() const { return "\xEF\xBB\xBF" + encode(); }
