// Comparing lists of targets. Layers have thousands of lines, of which an edit adds or removes a few.
#pragma once

#include "platform/common/equal_ends.h"
#include "platform/framework/object_reference.h"

#include <set>

/// The objects of a list that another one does not have.
inline std::vector<TesObjectReference> objectsMissingIn(const std::vector<TesObjectReference>& others,
                                                        const std::vector<TesObjectReference>& objects) {
    const EqualEnds ends(objects, others);
    std::vector<TesObjectReference> missing = ends.between(objects);
    const std::vector<TesObjectReference> left = ends.between(others);
    const std::set<TesObjectReference> there(left.begin(), left.end());
    std::erase_if(missing, [&](const TesObjectReference& object) { return there.contains(object); });
    return missing;
}
