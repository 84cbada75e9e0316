#include "roadway/subassembly/subassembly.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/entities/land_entity.h"
#include "platform/files/files.h"
#include "platform/host/db/curve_points.h"
#include "platform/host/db/database.h"
#include "platform/labels/label.h"
#include "platform/settings/settings.h"
#include "roadway/codefiles/code_files.h"
#include "roadway/codefiles/file_info_cache.h"
#include "roadway/subassembly/attribute_ids.h"
#include "roadway/subassembly/tool_catalogue.h"

#include <numeric>
#include <stdexcept>

RvcImpSubassembly::RvcImpSubassembly() : labelSettings(unchangedLabel(attr::linkLabel)) {}
RvcImpSubassembly::~RvcImpSubassembly() = default;

RvcDbSubassembly* RvcImpSubassembly::subassembly() const { return static_cast<RvcDbSubassembly*>(entity()); }

// ---- Making a subassembly

RvcDbSubassembly::RvcDbSubassembly(const CxDbEntity& source, double tolerance, Outline outline) {
    imp().codeKind = SubassemblyCodeKind::none;
    std::vector<CxGePoint3d> vertices = pointsOf(source, tolerance);
    if (vertices.empty()) return;
    const auto* curve = dynamic_cast<const CxDbCurve*>(&source);
    const bool repeatsFirst = vertices.size() > 1 && vertices.back().inPlan() == vertices.front().inPlan();
    const bool isRing = repeatsFirst || (curve && curve->isClosed());
    if (repeatsFirst) vertices.pop_back();
    imp().storedLocation = vertices.front();

    RvcSubassemblyData& layout = imp().layoutData;
    for (const CxGePoint3d& vertex : vertices)
        layout.addPoint(vertex.x - vertices.front().x, vertex.y - vertices.front().y);
    std::vector<uint32_t> line(vertices.size());
    std::iota(line.begin(), line.end(), 0);
    if (isRing) line.push_back(0);
    if (line.size() < 2) return;
    if (outline == Outline::oneLink) {
        const uint32_t link = layout.addLink();
        for (const uint32_t point : line)
            layout.addPointToLink(link, point);
    } else if (outline == Outline::links) {
        for (size_t i = 1; i < line.size(); ++i)
            layout.addLink(line[i - 1], line[i]);
    }
}

CxDbObjectId RvcDbSubassembly::createInDatabase(const std::string& className, const RvcFilename& assemblyPath,
                                                const std::string& resourceModule, const RvcFilename& toolFile,
                                                CxDbDatabase* database) {
    if (!database || className.empty() || assemblyPath.empty()) return {};
    RvcSAFileInfoCache::Instance().clearCacheToSyncManualChanges();
    const auto made = database->add(std::make_unique<RvcDbSubassembly>());
    if (!made) return {};
    made->setDatabaseDefaults(database);
    made->setAssemblyAndClassName({assemblyPath, className});
    made->setResourceModule(resourceModule);
    const auto fill = [&] {
        if (!RvcWin32Utils::fileExists(toolFile)) {
            made->upgradeSubassemblyParams();
            return true;
        }
        try {
            loadSubassemblyParamsFromCatalogue(*made, toolFile);
            return true;
        } catch (const std::invalid_argument&) {
            return false;
        }
    };
    if (!fill() || made->runInLayout() != Crvx::eOk) {
        made->erase();
        return {};
    }
    const auto settings = open<RvcDbSettings>(featureSettingsId(database), Access::read);
    made->setSubassemblyName(settings ? valueOf(*settings, attr::subassemblyNameTemplate, "") : "");
    return made->objectId();
}

// ---- The subassemblies of a drawing

CxDbObjectIdArray RvcDbSubassembly::getAllSubassemblyIds(CxDbDatabase* database) {
    return objectsOf<RvcDbSubassembly>(database);
}

CxDbObjectIdArray RvcDbSubassembly::getUnattachedSubassemblyIds(CxDbDatabase* database) {
    CxDbObjectIdArray ids = getAllSubassemblyIds(database);
    std::erase_if(ids, [](CxDbObjectId id) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        return !subassembly || !subassembly->assemblyId().isNull();
    });
    return ids;
}

CxDbObjectId RvcDbSubassembly::featureSettingsId(CxDbDatabase* database) {
    return commandSettings(database, "RvcSubAssembly");
}

// ---- Code

SubassemblyCodeKind RvcDbSubassembly::codeKind() const {
    assertReadEnabled();
    return imp().codeKind;
}

void RvcDbSubassembly::setCodeKind(SubassemblyCodeKind kind) { storeField(*this, imp().codeKind, kind); }

SubassemblyCodeName RvcDbSubassembly::getAssemblyAndClassName() const {
    assertReadEnabled();
    return imp().code;
}

bool RvcDbSubassembly::setAssemblyAndClassName(const SubassemblyCodeName& named) {
    const SubassemblyCodeName code{RvcZBRSubassemblyPathUtils::placeForOthers(named.assemblyPath), named.className};
    if (code == getAssemblyAndClassName()) return false;
    const bool isOtherFile = code.assemblyPath != imp().code.assemblyPath;
    storeField(*this, imp().code, code, Change::code | Change::geometry);
    imp().foundCode = {}; // another class may lie elsewhere
    if (isOtherFile) {
        for (const uint32_t id : {attr::subassemblyCodePaths, attr::subassemblyCodeDocument})
            if (imp().attributes().find(id)) setValue(*this, id, "");
    }
    return true;
}

Guid RvcDbSubassembly::getClassId() const {
    assertReadEnabled();
    return imp().classId;
}

void RvcDbSubassembly::setClassId(const Guid& classId) { storeField(*this, imp().classId, classId); }

std::string RvcDbSubassembly::getResourceModule() const {
    assertReadEnabled();
    return imp().resourceModule;
}

void RvcDbSubassembly::setResourceModule(const std::string& module) { storeField(*this, imp().resourceModule, module); }

bool RvcDbSubassembly::useEmbeddedProject() const {
    assertReadEnabled();
    return imp().useEmbeddedProject;
}

void RvcDbSubassembly::setUseEmbeddedProject(bool use) { storeField(*this, imp().useEmbeddedProject, use); }

std::string RvcDbSubassembly::getAuxiliaryString() const {
    assertReadEnabled();
    return imp().auxiliaryString;
}

void RvcDbSubassembly::setAuxiliaryString(const std::string& text) { storeField(*this, imp().auxiliaryString, text); }

bool RvcDbSubassembly::isExtraOption() const {
    assertReadEnabled();
    return imp().extraOption;
}

void RvcDbSubassembly::setExtraOption(bool on) { storeField(*this, imp().extraOption, on); }

std::string RvcDbSubassembly::storedCodeFileHash() const { return valueOf(*this, attr::subassemblyCodeHash, ""); }

std::optional<RvcDbSubassembly::CodeUpgrade> RvcDbSubassembly::getCodeUpgradeState() const {
    switch (codeKind()) {
    case SubassemblyCodeKind::none: return CodeUpgrade::noCode;
    case SubassemblyCodeKind::com: return CodeUpgrade::isCom;
    case SubassemblyCodeKind::dotNet: return CodeUpgrade::isDotNet;
    case SubassemblyCodeKind::macro: break;
    }
    return {};
}
