// Comparing lists of targets. Layers have thousands of lines, of which an edit adds or removes a few.
#pragma once

#include "platform/framework/object_reference.h"

#include <algorithm>
#include <set>
#include <vector>

/// The objects of a list that another one does not have. Only what lies between equal beginnings and ends is compared.
inline std::vector<TesObjectReference> objectsMissingIn(const std::vector<TesObjectReference>& others,
                                                        const std::vector<TesObjectReference>& objects) {
    const auto [begin, otherBegin] = std::ranges::mismatch(objects, others);
    const auto [end, otherEnd] = std::mismatch(objects.rbegin(), std::reverse_iterator(begin), others.rbegin(),
                                               std::reverse_iterator(otherBegin));
    const std::set<TesObjectReference> there(otherBegin, otherEnd.base());
    std::vector<TesObjectReference> missing;
    std::copy_if(begin, end.base(), std::back_inserter(missing), [&](auto& object) { return !there.contains(object); });
    return missing;
}
