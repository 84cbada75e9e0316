// Whether a subassembly may draw another cross-section now than before.
#pragma once

class RvcImpSubassembly;

/// Notes the parameters and the code that the subassembly draws with. True: they are others than at the last call,
/// or nothing was noted yet. How the subassembly looks and where it lies in the drawing makes no difference.
///
/// Drawings that are read note them for all their subassemblies. Call the function whenever a
/// subassembly has changed, undo included: whoever passes over a change takes the next one for none.
bool noteDrawingInputs(const RvcImpSubassembly& subassembly);
