// What the module does when it is loaded, and takes back when it goes.
#pragma once

#include <string_view>
#include <vector>

/// Runs all steps in their order. A step that cannot do its work (no content folder is set, say) leaves it out.
void loadModule();
/// Takes the steps back in reverse order; a failure in one does not keep the others from running. The module can be
/// loaded again afterwards.
void unloadModule();

/// The steps whose subsystem is still to be built.
std::vector<std::string_view> loadStepsToCome();
