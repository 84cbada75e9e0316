#include "roadway/common/texts.h"

#include "platform/common/guid.h"
#include "platform/framework/resource_texts.h"

static constexpr std::string_view appName = "RvcRoadway130";

std::string roadwayText(int32_t number) { return resourceText(appName, number); }

std::string roadwayAppName() { return std::string(appName); }
std::string roadwayAppShortName() { return "RvcRoadway"; }

std::string getRoadwayErrorMessage(uint32_t code) {
    constexpr uint32_t firstCode = 0x80040000, lastCode = 0x8004FFFF;
    constexpr int32_t firstText = 10000;
    if (code < firstCode || code > lastCode) return {};
    return resourceText("RvcXRoadway130", firstText + static_cast<int32_t>(code - firstCode));
}

Crvx::ErrorStatus automationClassId(int32_t text, Guid& id) {
    const std::optional<Guid> known = Guid::parse(resourceText(appName, text));
    if (!known) return Crvx::eClassIdRefused;
    id = *known;
    return Crvx::eOk;
}
