#include "platform/host/db/dxf.h"

#include "platform/host/db/object.h"

#include <algorithm>

namespace {

/// The markers of the object's class and those that it derives from, base first.
std::vector<DxfGroup> markers(const CxDbObject& object) {
    std::vector<DxfGroup> all;
    for (const CxRxClass *each = object.isA(), *last = desc<CxDbObject>(); each && each != last; each = each->parent())
        all.push_back({CxDbDxfFiler::subclassMarker, each->name()});
    std::ranges::reverse(all);
    return all;
}

} // namespace

void CxDbDxfFiler::expect(const DxfGroup& group) {
    if (next_ < groups_.size() && groups_[next_] == group)
        ++next_;
    else
        fail(Crvx::eBadDxf);
}

Crvx::ErrorStatus CxDbDxfFiler::fail(Crvx::ErrorStatus status) {
    if (status_ == Crvx::eOk) status_ = status;
    return status_;
}

Crvx::ErrorStatus CxDbObject::dxfInFields(CxDbDxfFiler& filer) {
    assertWriteEnabled();
    if (!filer.takesObjects()) return filer.fail(Crvx::eBadDxf);
    for (const DxfGroup& each : markers(*this))
        filer.expect(each);
    return filer.status();
}

Crvx::ErrorStatus CxDbObject::dxfOutFields(CxDbDxfFiler& filer) const {
    assertReadEnabled();
    if (!filer.takesObjects()) return Crvx::eNotImplemented;
    for (DxfGroup& each : markers(*this))
        filer.write(std::move(each));
    return filer.status();
}
