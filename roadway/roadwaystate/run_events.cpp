// What a run of subassembly code tells the user.
#include "platform/attributes/attribute_ids.h"
#include "platform/common/text.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "roadway/common/events.h"
#include "roadway/common/texts.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/subassembly.h"

namespace {

using Status = RvcSubassemblyRunStatus;

std::string objectName(CxDbObjectId id, std::string otherwise = {}) {
    const auto entity = open<RvcDbEntity>(id, Access::read);
    return entity ? entity->name() : otherwise;
}

std::string joined(std::string first, std::string_view between, const std::string& second) {
    if (!first.empty() && !second.empty()) first += between;
    return first + second;
}

/// The message about a subassembly that runs by itself.
std::string shortText(const Status& status) {
    const std::string code = getRoadwayErrorMessage(status.code);
    const std::string text = status.message.empty() ? code : code + " [" + status.message + "]";
    constexpr ResourceText withDetail{1369};
    return text.empty() ? "" : resourceText(withDetail, text, status.detail);
}

/// The message about a run in a corridor, with the place at which it happened.
std::string longText(const Status& status, const RvcDbRoadwayState& state) {
    const RvcCurrentRoadwayState& context = state.imp().context;
    const auto formatted = [settings = commandSettings(state.database(), "", false)](double value, uint32_t attribute) {
        return formatValue(value, valueFormat(attribute, settings));
    };
    constexpr ResourceText ofDotNetCode{1367}, ofOtherCode{1368};

    const auto subassembly = open<RvcDbSubassembly>(context.subassemblyId, Access::read);
    const bool isDotNet = subassembly && subassembly->codeKind() == SubassemblyCodeKind::dotNet;
    return resourceText(isDotNet ? ofDotNetCode : ofOtherCode,
                        stationText(context.alignmentId, context.station, state.database()),
                        joined(getRoadwayErrorMessage(status.code), "\r\n", status.message),
                        formatted(context.offset, attr::offset), formatted(context.elevation, attr::surfaceElevation),
                        objectName(context.corridorId, context.corridorName), objectName(context.baselineAlignmentId),
                        objectName(context.alignmentId), objectName(context.profileId), objectName(context.assemblyId),
                        context.baselineName, context.groupName, subassembly ? subassembly->subassemblyName() : "",
                        state.className, state.codeFile, state.className, status.detail);
}

} // namespace

void RvcDbRoadwayState::logEvent(const RvcSubassemblyRunStatus& status) {
    if (RvcSubassemblyData* record = imp().data.getSubassemblyData(imp().context.subassemblyId))
        record->setRunStatus(status);
    if (!status.reported) return;

    report({imp().context.subassemblyId, status.code, status.message + "\n" + status.detail}, [&] {
        const auto kind = status.severity == 3   ? RvcEvent::error
                          : status.severity == 2 ? RvcEvent::warning
                                                 : RvcEvent::information;
        const bool isAlone = imp().runMode == RunMode::layout;
        RvcEvent event = rebuildEvent(kind, isAlone ? shortText(status) : longText(status, *this));
        if (status.code == Status::macroFailed || status.code == Status::noMacroName ||
            status.code == Status::codeFailed) {
            event.message = "[" + className + "] " + event.message;
            event.place = {.kind = EventPlace::code, .text = codeFile, .secondText = codeFile};
        }
        return event;
    });
}

void RvcDbRoadwayState::report(const RunReports::Subject& subject, const std::function<RvcEvent()>& event) {
    if (imp().reports)
        imp().reports->add(subject, imp().context.alignmentId, imp().context.station, event);
    else
        postEvent(event(), database());
}
