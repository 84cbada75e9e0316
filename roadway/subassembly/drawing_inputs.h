// Whether a subassembly may draw another cross-section now than before.
#pragma once

class RvcImpSubassembly;

/// Notes the parameters and the code that the subassembly draws with. True: they are others than at the last call,
/// or nothing was noted yet. How the subassembly looks and where it lies in the drawing makes no difference.
///
/// A subassembly that is read, from a drawing or by undo, notes them by itself. Call the function at every other change:
/// whoever passes over one takes the next one for none.
bool noteDrawingInputs(const RvcImpSubassembly& subassembly);
