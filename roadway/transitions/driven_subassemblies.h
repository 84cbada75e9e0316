// What transitions can drive: subassemblies, and their parameters.
#pragma once

#include "roadway/assembly/side_lists.h"
#include "roadway/transitions/transition.h"

/// A number that subassembly code asks for and offers no choices for.
struct TransitionParameter {
    ParamType type = ParamType::real;
    std::string displayName; // what people read in place of the name; "" where that is the name itself
};
/// Lists by name all parameters that transitions can drive in a subassembly; none when its code does not answer.
std::optional<std::map<std::string, TransitionParameter>> getTransitionParameters(CxDbObjectId subassembly);

/// Finds the subassemblies that match and have a number of this name, in their order. Without a name any will do.
CxDbObjectIdArray findSubassembliesWithParameter(const CxDbObjectIdArray& subassemblies, const SubassemblyKey& key,
                                                 std::string_view parameter);
/// Keeps of such subassemblies those that lie nearest to the insertion point of their assembly.
CxDbObjectIdArray keepNearestCandidates(CxDbObjectId assembly, const CxDbObjectIdArray& subassemblies,
                                        const SubassemblyKey& key, std::string_view parameter);

// ---- Groups

/// The name of a group's subassembly, on the given side.
SubassemblyKey keyOf(const RvcCorridorTransitionGroup& group, RvcTransitionSide side);

/// The subassembly that stands for all that a group drives: the first one whose code tells its parameters, else the
/// first one that there is. Null: the group drives nothing.
CxDbObjectId representativeSubassembly(const RvcCorridorTransitionGroup& group);

// ---- What only other modules call
/// The value that the subassembly has by itself; none when transitions cannot drive such a parameter.
std::optional<RvcCorridorTransitionValue> readTransitionParameterValue(CxDbObjectId subassembly,
                                                                       const std::string& parameter);
/// The transitions that have an effect, and the others, each in their order.
struct SplitTransitions {
    std::vector<const RvcCorridorTransition*> complete, incomplete;
};
SplitTransitions splitTransitions(const RvcCorridorTransitionGroup& group);
void setTransitionParameterNames(RvcCorridorTransitionGroup& group, const std::string& parameter);
/// Adds a transition at the end of the group, on the side of its subassembly. Null and unchanged: it drives none.
RvcCorridorTransition* addTransition(RvcCorridorTransitionGroup& group, const std::string& parameter);
