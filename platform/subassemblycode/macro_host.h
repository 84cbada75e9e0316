// Macros of the host application that draw subassemblies.
#pragma once

#include <cstdint>
#include <string>

/// What runs macros; 0 is success. A macro is named "file!macro", or by its bare name when its project is loaded.
struct MacroHost {
    virtual ~MacroHost() = default;
    virtual int32_t hostLoadMacroProject(const std::string& path) = 0;
    virtual int32_t hostRunMacro(const std::string& text) = 0;
};

/// What runs macros; null in the product: macro projects cannot be used.
MacroHost* macroHost();
void setMacroHost(MacroHost* host);
