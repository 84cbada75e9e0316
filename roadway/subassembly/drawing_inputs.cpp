/*
 * Finds out whether the inputs of a subassembly's cross-section have changed. Each call condenses
 * the code into a signature and copies two sets of parameters, then exchanges them for those noted
 * in the drawing under the subassembly's id and compares the two. The call itself replaces what
 * was noted, so a second call without a change in between gives false.
 */
#include "roadway/subassembly/drawing_inputs.h"

#include "platform/common/signature.h"
#include "platform/framework/drawing_data.h"
#include "platform/host/db/database.h"
#include "roadway/subassembly/attribute_ids.h"
#include "roadway/subassembly/subassembly.h"

#include <array>
#include <unordered_map>
#include <utility>

namespace {

struct DrawingInputs {
    uint64_t code = 0;                               // a signature of what it runs, or of its own geometry
    std::array<RvcVantrelRoadwayParams, 2> params{}; // its own, and those that overrule them

    bool operator==(const DrawingInputs&) const = default;
};

struct KnownInputs {
    std::unordered_map<CxDbObjectId, DrawingInputs> bySubassembly;
};

uint64_t codeSignature(const RvcImpSubassembly& subassembly) {
    std::string inputs;
    FieldList file(inputs, FilerKind::undo);
    SubassemblyCodeName code = subassembly.code;
    file.value(code);
    file.value(static_cast<int32_t>(subassembly.codeKind));
    file.value(subassembly.classId);
    file.value(subassembly.useEmbeddedProject);
    file.value(subassembly.localName);
    file.value(subassembly.subassemblyName); // by which transitions find it
    file.value(subassembly.auxiliaryString);
    file.value(subassembly.extraOption);
    // A missing hash counts as an empty text, so the first hash that is stored changes the
    // signature.
    const RvcAttribute* hash = subassembly.attributes().find(attr::subassemblyCodeHash);
    file.value(hash ? hash->get<std::string>().value_or("") : "");
    // With any other kind of code the geometry stays out, so a change in it alone makes no
    // difference.
    if (subassembly.codeKind == SubassemblyCodeKind::none) {
        RvcSubassemblyData geometry = subassembly.layoutData; // it draws that
        file.value(geometry);
    }
    RvcSignature signature;
    signature.add(inputs);
    return signature.value();
}

} // namespace

bool noteDrawingInputs(const RvcImpSubassembly& subassembly) {
    CxDbDatabase* drawing = subassembly.database();
    // Without a drawing or an entity there is nowhere to note the inputs, so every such call
    // reports a change.
    if (!drawing || !subassembly.entity()) return true;
    DrawingInputs now{codeSignature(subassembly)};
    subassembly.layoutData.copyParams(now.params[0], RvcSubassemblyData::ParamSource::own);
    subassembly.layoutData.copyParams(now.params[1], RvcSubassemblyData::ParamSource::run);
    const auto [known, isNew] =
        drawingData<KnownInputs>(*drawing).bySubassembly.try_emplace(subassembly.entity()->objectId());
    const DrawingInputs before = std::exchange(known->second, std::move(now));
    // A new entry held only defaults before; isNew makes the answer true even where the inputs
    // equal these.
    return isNew || before != known->second;
}
