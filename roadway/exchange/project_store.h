// Corridors that projects share.
#pragma once

#include "platform/services/project_store.h"

class RvcPseCorridor : public RvcPseShareObjectBase {
public:
    std::string sharedClassName() const override { return "RvcDbCorridor"; }
    std::string createReferenceCommand() const override { return "_RvcCreateCorridorReference"; }
    /// Appends the shared profiles along which the corridor runs, numbered as the project lists them.
    void collectDependentShortcuts(CxDbDatabase* drawing, const Request& request,
                                   std::vector<Shortcut>& shortcuts) const override;
};
