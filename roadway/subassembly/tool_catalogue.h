// Tool catalogues: XML files that describe subassemblies for a palette.
#pragma once

class RvcDbSubassembly;
class RvcFilename;

/// Gives the subassembly the parameters and the help that the first tool with its class name has, in place of all that
/// its last run left. Without such a tool nothing changes. A default value that is none of its type throws
/// std::invalid_argument, and nothing changes either.
void loadSubassemblyParamsFromCatalogue(RvcDbSubassembly& subassembly, const RvcFilename& catalogue);
