/*
 * Supplies the module's names as constants, and its error texts and automation ids from numbered
 * resource texts.
 */
#include "roadway/common/texts.h"

#include "platform/common/guid.h"

static constexpr std::string_view appName = "RvcRoadway130";

std::string roadwayAppName() { return std::string(appName); }
std::string roadwayAppShortName() { return "RvcRoadway"; }

std::string getRoadwayErrorMessage(uint32_t code) {
    constexpr uint32_t firstCode = 0x80040000, lastCode = 0x8004FFFF;
    constexpr int32_t firstText = 10000;
    if (code < firstCode || code > lastCode) return {};
    // The place in the range is also the place among the texts, so 0x80040005 asks for text 10005
    // and 0x80040000 for 10000.
    return resourceText({firstText + static_cast<int32_t>(code - firstCode), "RvcXRoadway130"});
}

Crvx::ErrorStatus automationClassId(const ResourceText& text, Guid& id) {
    const std::optional<Guid> known = Guid::parse(resourceText(text));
    if (!known) return Crvx::eClassIdRefused;
    id = *known;
    return Crvx::eOk;
}
