#include "roadway/quantities/earthwork_report.h"

#include "platform/host/db/database.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "roadway/quantities/settings.h"

#include <optional>
#include <stdexcept>

namespace {

constexpr std::string_view reportSettings = "RvcQuantityTakeoff\\RvcGenerateQuantitiesReport";

struct Word {
    int32_t value;
    std::string_view text;
};
template <size_t count> std::string wordOf(const Word (&words)[count], int32_t value, std::string_view otherwise = "") {
    for (const Word& word : words)
        if (word.value == value) return std::string(word.text);
    return std::string(otherwise);
}

constexpr Word lengthUnits[] = {{2, "meter"}, {20, "kilometer"}, {30, "foot"}, {44, "mile"}, {33, "yard"}};
constexpr Word areaUnits[] = {{55, "square meter"},     {56, "square foot"}, {57, "acre"},       {61, "hectare"},
                              {75, "square kilometer"}, {83, "square mile"}, {93, "square yard"}};
constexpr Word volumeUnits[] = {{96, "cubic meter"}, {130, "cubic foot"}, {153, "cubic yard"}};
using F = ValueFormat;
constexpr Word roundings[] = {{F::roundHalfUp, "round normal"}, {F::awayFromZero, "round up"}};
constexpr Word signs[] = {{F::minusSign, "sign negative"}, {F::brackets, "(bracket negative)"}};
constexpr Word formats[] = {{F::decimalStation, "Decimal"}, {F::delimitedStation, "station format"}};
constexpr Word delimiterPlaces[] = {{F::oneDigit, "1+0"}, {F::twoDigits, "1+00"}, {F::threeDigits, "1+000"}};
constexpr Word yesWords[] = {{F::dropped, "yes"}};
constexpr Word delimiters[] = {{F::plus, "plus sign"},         {F::minus, "minus sign"},    {F::automatic, "automatic"},
                               {F::underscore, "under score"}, {F::slash, "forward slash"}, {F::chainage, "chainage"},
                               {F::kilometre, "kilometer"}};

struct Element {
    std::string_view name;
    FormatGroup group;
    std::string (*unit)(int32_t);
};
std::string lengthUnit(int32_t unit) { return wordOf(lengthUnits, unit); }
constexpr Element elements[] = {
    {"Distance", FormatGroup::distance, lengthUnit},
    {"Elevation", FormatGroup::elevation, lengthUnit},
    {"Area", FormatGroup::area, [](int32_t unit) { return wordOf(areaUnits, unit); }},
    {"Volume", FormatGroup::volume, [](int32_t unit) { return wordOf(volumeUnits, unit); }},
    {"Station", FormatGroup::station, lengthUnit},
};

} // namespace

RvcEarthworkXmlReport::RvcEarthworkXmlReport(const std::string& styleSheet) {
    writeHeader(styleSheet);
    writeSettings();
}

RvcEarthworkXmlReport::RvcEarthworkXmlReport(CxDbObjectId id, size_t materialList, const std::string& styleSheet)
    : RvcEarthworkXmlReport(styleSheet) {
    add(id, materialList);
}

void RvcEarthworkXmlReport::add(CxDbObjectId id, size_t materialList) {
    const auto group = open<RvcDbSampleLineGroup>(id, Access::read);
    if (!group) throw std::runtime_error("Open object error: " + std::to_string(group.status()));
    const auto settings = open<RvcDbSettings>(commandSettings(nullptr, reportSettings), Access::read);
    const auto unitOf = [&](FormatGroup numbers) {
        return settings ? valueOf(*settings, formatAttribute(numbers, FormatItem::unit), Unit{0}) : Unit{0};
    };
    writeEarthwork(*group, materialList, earthworkMethod(group->database()),
                   {unitOf(FormatGroup::station), unitOf(FormatGroup::area), unitOf(FormatGroup::volume)},
                   document_.root());
}

void RvcEarthworkXmlReport::writeHeader(const std::string& styleSheet) {
    document_.addInstruction("xml", "version='1.0' encoding='UTF-8' ");
    if (!styleSheet.empty())
        document_.addInstruction("xml-stylesheet", "type='text/xsl' href='" + xmlEscaped(styleSheet) + "'");
    const XmlNode root = document_.addRoot("RvcEarthworkXML");
    if (const CxDbDatabase* drawing = CxDbDatabase::working(); drawing && !drawing->fileName().empty())
        root.add("Project").setAttribute("name", drawing->fileName());
    const XmlNode application = root.add("Application");
    application.setAttribute("name", "Morvane Vantrel");
    application.setAttribute("manufacturer", "Morvane, Inc.");
    application.setAttribute("manufacturerURL", "");
}

void RvcEarthworkXmlReport::writeSettings() {
    const auto settings = open<RvcDbSettings>(commandSettings(nullptr, reportSettings), Access::read);
    if (!settings) return;
    const XmlNode all = document_.root().add("Settings");
    for (const Element& each : elements) {
        const auto held = [&](FormatItem item) {
            return valueOf(*settings, formatAttribute(each.group, item), int32_t{0});
        };
        const XmlNode element = all.add(each.name);
        element.setAttribute("unit", each.unit(held(FormatItem::unit)));
        element.setAttribute("precision", std::to_string(held(FormatItem::precision)));
        element.setAttribute("rounding", wordOf(roundings, held(FormatItem::rounding), "truncate"));
        element.setAttribute("sign", wordOf(signs, held(FormatItem::sign), "sign always"));
        const bool isStation = each.group == FormatGroup::station;
        if (isStation) {
            element.setAttribute("format", wordOf(formats, held(FormatItem::stationFormat), "station index format"));
            element.setAttribute("delimiterPosition",
                                 wordOf(delimiterPlaces, held(FormatItem::delimiterPosition), "1+0000"));
            element.setAttribute("dropDecWhole", wordOf(yesWords, held(FormatItem::dropDecimals), "no"));
            element.setAttribute("delimiterCharacter", wordOf(delimiters, held(FormatItem::delimiter), "<none>"));
        }
        constexpr int32_t notWritten = -100; // nor is any lower width
        const int32_t width = isStation ? held(FormatItem::minimumWidth) : -1;
        if (width > notWritten) element.setAttribute("minDisplayWidth", std::to_string(width));
    }
}

void RvcEarthworkXmlReport::removeStylesheet() { document_.removeInstruction("xml-stylesheet"); }

void RvcEarthworkXmlReport::save(const std::string& path) const { document_.save(RvcFilename(path)); }
