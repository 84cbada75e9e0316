// The help of a subassembly: a document, or a topic in the help of the product.
#include "platform/common/command_line.h"
#include "platform/common/text.h"
#include "platform/entities/land_entity.h"
#include "platform/files/files.h"
#include "platform/framework/resource_texts.h"
#include "platform/services/user_interface.h"
#include "platform/subassemblycode/loader.h"
#include "platform/xml/document.h"
#include "roadway/codefiles/code_files.h"
#include "roadway/subassembly/run/run_code.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>
#include <filesystem>
#include <utility>

SubassemblyHelp RvcDbSubassembly::getHelpInfo() const {
    assertReadEnabled();
    return imp().help;
}

void RvcDbSubassembly::setHelpInfo(const SubassemblyHelp& help) { storeField(*this, imp().help, help); }

namespace {

/// The package whose help was asked for last. Whoever shows the help needs the file longer than the call.
struct UnpackedHelp {
    RvcFilename folder;

    void remove() {
        if (!folder.empty()) RvcWin32Utils::removeFolder(std::exchange(folder, {}));
    }
    ~UnpackedHelp() { remove(); }
};

/// The file that the catalogue of a package names. It may name any path; only what lies in the package is meant.
RvcFilename packagedFile(const RvcFilename& folder, const std::string& name) {
    const RvcFilename file = folder / name;
    const auto inside = file.local().lexically_normal().lexically_relative(folder.local());
    const bool isInside = !inside.empty() && *inside.begin() != "..";
    return isInside && RvcWin32Utils::fileExists(file) ? file : folder / RvcFilename(name).name();
}

/// Whether a document may be shown that a drawing or a package names. Some kinds of documents run code: those only come
/// from folders that are trusted to run some. The source is the document itself or its package.
bool mayBeShown(const RvcFilename& document, const RvcFilename& source) {
    constexpr const char* kindsWithCode[] = {".chm", ".doc", ".docx"};
    const bool hasCode = std::ranges::any_of(kindsWithCode, [&](auto kind) { return document.hasExtension(kind); });
    if (!hasCode || RvcDotNetUtils::isTrusted(source)) return true;
    constexpr ResourceText isNotTrusted{1838};
    cxutPrintf("\n%s\n", resourceText(isNotTrusted, source.text(), source.folder().text()).c_str());
    return false;
}

} // namespace

SubassemblyHelp RvcDbSubassembly::getHelpInfoFromPktFile(SubassemblyHelp otherwise) const {
    static UnpackedHelp unpacked;
    const RvcFilename package = resolveCodeFile(*this);
    if (!RvcZBRSubassemblyPathUtils::IsPKTFile(package)) return otherwise;
    unpacked.remove();

    const auto read = [&](const RvcFilename& folder, const XmlDocument& catalogue) {
        unpacked.folder = folder;
        const XmlNode help = catalogue.root().find("./Tools/Tool/Properties/Help");
        if (!help) return;
        if (const XmlNode file = help.find("./HelpFile"))
            otherwise.file = file.text().empty() ? "" : packagedFile(folder, file.text()).text();
        if (const XmlNode command = help.find("./HelpCommand")) otherwise.command = command.text();
        if (const XmlNode data = help.find("./HelpData")) otherwise.data = data.text();
    };
    RvcZBRSubassemblyPathUtils::GetInfoFromPKTFile(package, read, false);
    return otherwise;
}

void RvcDbSubassembly::showHelp() const {
    const SubassemblyHelp help = getHelpInfoFromPktFile(getHelpInfo());
    if (RvcZBRSubassemblyPathUtils::IsPKTFile(getAssemblyAndClassName().assemblyPath)) {
        if (!mayBeShown(help.file, resolveCodeFile(*this)) || RvcWin32Utils::openDocument(help.file)) return;
    }
    const auto* services = service<RvcBaseServices>();
    if (!services || !services->help) return;
    constexpr int topicCommand = 1, otherCommand = 3;
    const bool isProductHelp = help.file == "WBH" || help.file.find("VTRStockSubassemblyHelp.chm") != std::string::npos;
    if (!isProductHelp && !mayBeShown(help.file, help.file)) return;
    services->help(isProductHelp ? "" : help.file, help.data + ".htm",
                   sameText(help.command, "HELP_HHWND_TOPIC") ? topicCommand : otherCommand);
}
