#include "roadway/subassembly/drawing_inputs.h"

#include "platform/common/signature.h"
#include "platform/framework/drawing_data.h"
#include "platform/host/db/database.h"
#include "roadway/subassembly/attribute_ids.h"
#include "roadway/subassembly/subassembly.h"

#include <unordered_map>
#include <utility>

namespace {

struct KnownInputs {
    std::unordered_map<CxDbObjectId, uint64_t> signatures;
};

uint64_t signatureOf(const RvcImpSubassembly& subassembly) {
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
    const RvcAttribute* hash = subassembly.attributes().find(attr::subassemblyCodeHash);
    file.value(hash ? hash->get<std::string>().value_or("") : "");
    for (const auto source : {RvcSubassemblyData::ParamSource::own, RvcSubassemblyData::ParamSource::run}) {
        RvcVantrelRoadwayParams all, given;
        subassembly.layoutData.copyParams(all, source);
        given.mergeParams(all, Usage::input);
        file.value(given);
    }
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
    if (!drawing || !subassembly.entity()) return true;
    const uint64_t now = signatureOf(subassembly);
    const auto [known, isNew] =
        drawingData<KnownInputs>(*drawing).signatures.try_emplace(subassembly.entity()->objectId(), now);
    return std::exchange(known->second, now) != now || isNew;
}
