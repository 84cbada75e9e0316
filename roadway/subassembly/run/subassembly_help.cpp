// The help of a subassembly: a document, or a topic in the help of the product.
#include "platform/common/text.h"
#include "platform/entities/land_entity.h"
#include "platform/files/files.h"
#include "platform/services/user_interface.h"
#include "platform/xml/document.h"
#include "roadway/codefiles/code_files.h"
#include "roadway/subassembly/run/run_code.h"
#include "roadway/subassembly/subassembly.h"

SubassemblyHelp RvcDbSubassembly::getHelpInfo() const {
    assertReadEnabled();
    return imp().help;
}

void RvcDbSubassembly::setHelpInfo(const SubassemblyHelp& help) { storeField(*this, imp().help, help); }

SubassemblyHelp RvcDbSubassembly::getHelpInfoFromPktFile(SubassemblyHelp otherwise) const {
    // Whoever shows the help needs the file longer than this call.
    static RvcFilename unpacked;
    const RvcFilename package = resolveCodeFile(*this);
    if (!RvcZBRSubassemblyPathUtils::IsPKTFile(package)) return otherwise;
    if (!unpacked.empty()) RvcWin32Utils::removeFolder(std::exchange(unpacked, {}));

    const auto read = [&](const RvcFilename& folder, const XmlDocument& catalogue) {
        unpacked = folder;
        const XmlNode help = catalogue.root().find("./Tools/Tool/Properties/Help");
        if (!help) return;
        // A package may name any path; only a file beside its catalogue is meant.
        if (const XmlNode file = help.find("./HelpFile"))
            otherwise.file = file.text().empty() ? "" : (folder / RvcFilename(file.text()).name()).text();
        if (const XmlNode command = help.find("./HelpCommand")) otherwise.command = command.text();
        if (const XmlNode data = help.find("./HelpData")) otherwise.data = data.text();
    };
    RvcZBRSubassemblyPathUtils::GetInfoFromPKTFile(package, read, false);
    return otherwise;
}

void RvcDbSubassembly::showHelp() const {
    const SubassemblyHelp help = getHelpInfoFromPktFile(getHelpInfo());
    if (RvcZBRSubassemblyPathUtils::IsPKTFile(getAssemblyAndClassName().assemblyPath) &&
        RvcWin32Utils::openDocument(help.file))
        return;
    const auto* services = service<RvcBaseServices>();
    if (!services || !services->help) return;
    constexpr int topicCommand = 1, otherCommand = 3;
    const bool isProductHelp = help.file == "WBH" || help.file.find("VTRStockSubassemblyHelp.chm") != std::string::npos;
    services->help(isProductHelp ? "" : help.file, help.data + ".htm",
                   sameText(help.command, "HELP_HHWND_TOPIC") ? topicCommand : otherCommand);
}
