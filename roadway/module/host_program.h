// What every program does that hosts the corridor module: the host program, tests, and programs of others.
#pragma once

#include "platform/common/status.h"

/// Makes the folder in which the product lies that of the installation, and that of the content where the user has set
/// none: the stock subassemblies lie there.
void useProductFolder();

/// The module in the process of a host: loaded, its services started. When this goes the module goes too, with
/// everything that it registered; its drawings must be closed by then.
class LoadedModule {
public:
    LoadedModule();
    ~LoadedModule();
    LoadedModule(const LoadedModule&) = delete;
    LoadedModule& operator=(const LoadedModule&) = delete;

    Crvx::ErrorStatus status() const { return status_; }
    explicit operator bool() const { return status_ == Crvx::eOk; }

private:
    Crvx::ErrorStatus status_;
};
