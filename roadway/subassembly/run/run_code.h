// Running the code of a subassembly, and asking it what it needs.
//
// Code draws into the roadway state of the drawing, which also tells it where it stands and hands it its parameters.
// Whatever goes wrong ends as a status here and as a run status in that state. Nothing is thrown, and a failed run
// leaves the drawing as it was.
//
// | status        | meaning                                                                |
// | ------------- | ---------------------------------------------------------------------- |
// | eOk           | the code ran                                                           |
// | eInvalidInput | there is nothing to run: no code at all, or none that could be found   |
// | eCodeFailed   | the code could not be called, failed, or reported what cannot be drawn |
// | eNoState      | the drawing has no roadway state                                       |
#pragma once

#include "roadway/subassembly/subassembly.h"

// ---- Drawing
/// Runs the code at the station in the roadway state, where the section stays. Targets are found by subassembly.
Crvx::ErrorStatus runScript(const RvcDbSubassembly& subassembly, const std::string& baselineName,
                            const RvcDbSubassembly::ParamSets& targets);
/// Runs the code by itself: the cross-section becomes the layout of the subassembly, which is open
/// for write. The code file that is there now counts as run, once it has also told its parameters. A layout stays as it
/// is while the stock library stands in for the code.
Crvx::ErrorStatus runLayoutScript(RvcDbSubassembly& subassembly);

// ---- Finding the code
/// Tells where the code file lies; the stored path when it is nowhere. The drawing stays as it is. A
/// look-up in memory once the path is known.
const RvcFilename& resolveCodeFile(const RvcDbSubassembly& subassembly);
/// Whether the code could be run; nothing is drawn. Without `resolve` it must lie where the drawing says. A file that
/// was missing is looked for anew.
bool verifyCode(const RvcDbSubassembly& subassembly, bool report, bool resolve = true);
/// Says why the subassembly's own code cannot be run, and what can be done about it; empty when it can.
std::string whyCodeCannotRun(const RvcDbSubassembly& subassembly);
/// Whether the stock library draws in place of the subassembly's own code, which is missing or must not run. It serves
/// corridors only: the subassembly keeps nothing of it, so that all is as it was once its own code is back.
bool hasStandIn(const RvcDbSubassembly& subassembly);
/// Whether the code is another one than at the last run. It may also be that of the stock library, which stands in for
/// missing code.
bool hasOtherCode(const RvcDbSubassembly& subassembly);
/// Stores where the code was found, and the help and the texts beside it.
void adoptCodeFile(RvcDbSubassembly& subassembly);
/// Replaces a macro of the stock library by the class that does the same.
RvcDbSubassembly::CodeUpgrade convertStockMacroToDotNet(RvcDbSubassembly& subassembly);

// ---- Asking the code
enum class RvcSubassemblyMetadataRequest : uint32_t { logicalNames = 0, inputParameters = 1, outputParameters = 2 };
/// Asks the code. The answer, as parameters, replaces those in the subassembly's record in the roadway state.
Crvx::ErrorStatus queryMetadata(const RvcDbSubassembly& subassembly, RvcSubassemblyMetadataRequest request);
/// Gives the parameters that the code declares, with the texts that people read; none without code,
/// or when that does not answer. The roadway state is as before then: a layout run goes on there.
std::optional<RvcVantrelRoadwayParams> declaredParams(const RvcDbSubassembly& subassembly,
                                                      RvcSubassemblyMetadataRequest request);

/// Takes over the input parameters that the code declares: new ones with their default, and those that it no longer has
/// go. Values that are there stay. Nothing changes when the code does not answer.
void initParamsFromCode(RvcDbSubassembly& subassembly);
enum class ParamUpdate { unchanged, changed, unknown }; // unknown: the code does not answer
/// Brings the parameters in line with a code file that has changed, more closely than `initParamsFromCode`:
/// values that are of another type now are converted, and texts, order and choices follow the code.
ParamUpdate readSubassemblyToolParams(RvcDbSubassembly& subassembly);
