// What a drawing keeps of an assembly, in all versions that were ever written; its references.
#include "platform/framework/relations.h"
#include "platform/host/db/database.h"
#include "platform/styles/style_audit.h"
#include "roadway/assembly/assembly.h"
#include "roadway/styles/code_set_style_data.h"
#include "roadway/styles/style_classes.h"
#include "roadway/subassembly/subassembly.h"

// Reads and writes an assembly through one field list, so the order of the calls is the stored
// layout and the version decides which fields take part. Where an older drawing has no code set
// style, reading puts the default in its place, and setDatabaseDefaults does the same for style
// ids that are null. Collecting references and auditing go over the same ids: the subassemblies in
// the structure, the style and the code set style. The base class comes first in each of these
// methods.
void RvcImpAssembly::fields(FieldList& file) {
    RvcImpGeo::fields(file);
    const uint16_t version = file.version();
    if (version < 158 || !file) {
        if (file.reading()) type = AssemblyType::other;
        return;
    }
    file.hardPointer(styleId);
    file.value(""); // reserved
    file.value(structure);
    if (file.reading()) lacksHistory = version < 1220;
    if (version >= 180) {
        file.hardPointer(codeSetStyleId);
    } else {
        passOverOwnStyle(file);
        if (file.reading()) codeSetStyleId = defaultStyle(styles::codeSet, database(), true);
    }
    if (version >= 190) file.value(codeSwitches);
    // In versions 182 to 186 this boolean directly follows the code set style, since the code
    // switches begin with 190. Without it, whatever is stored next would be read one field off.
    if (version >= 182 && version <= 186) file.value(false); // no longer used
    if (version >= 921) file.value(drawable);
    file.valueSinceAs<uint32_t>(925, type, AssemblyType::other);
}

void RvcImpAssembly::setDatabaseDefaults() {
    RvcImpGeo::setDatabaseDefaults();
    CxDbDatabase* drawing = database() ? database() : CxDbDatabase::working();
    if (styleId.isNull()) styleId = defaultStyle(styles::assembly, drawing, true);
    if (codeSetStyleId.isNull()) codeSetStyleId = defaultStyle(styles::codeSet, drawing, true);
}

void RvcImpAssembly::collectReferences(ReferenceCollector& references) const {
    RvcImpGeo::collectReferences(references);
    for (const CxDbObjectId id : structure.getSubassemblyIds())
        references.add(id);
    references.add(codeSetStyleId);
    references.add(styleId);
}

Crvx::ErrorStatus RvcImpAssembly::audit(CxDbAuditInfo& info) {
    ReferenceAudit audit(info, RvcImpGeo::audit(info));
    if (!entity()) return Crvx::eOk;
    for (const CxDbObjectId id : structure.getSubassemblyIds()) {
        audit.check(id, desc<RvcDbSubassembly>(), [&] {
            if (id.isAlive()) return false; // another object: nobody knows what it stands for
            entity()->assertWriteEnabled();
            return structure.removeSubassembly(id);
        });
    }
    checkStyle(audit, *entity(), styleId, styles::assembly);
    checkStyle(audit, *entity(), codeSetStyleId, styles::codeSet);
    return audit.result();
}
