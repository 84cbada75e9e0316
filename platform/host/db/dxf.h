// Exchange in groups: a number that says what follows, and a value.
#pragma once

#include "platform/host/db/field_list.h"

#include <string>
#include <vector>

struct DxfGroup {
    int number = 0;
    std::string value;
    bool operator==(const DxfGroup&) const = default;
};

/// A list of groups in memory. Objects tell their classes through it, base first, each with a marker; what they store
/// goes through `FieldList` alone. Files of such groups are refused: nothing of an object would arrive in them.
class CxDbDxfFiler {
public:
    static constexpr int subclassMarker = 100;

    explicit CxDbDxfFiler(FilerKind kind, std::vector<DxfGroup> groups = {})
        : kind_(kind),
          groups_(std::move(groups)) {}

    bool takesObjects() const { return kind_ != FilerKind::file; }
    const std::vector<DxfGroup>& groups() const { return groups_; }
    void write(DxfGroup group) { groups_.push_back(std::move(group)); }
    /// Takes the next group when it is this one, else fails with eBadDxf.
    void expect(const DxfGroup& group);

    /// The status of the filer: the first failure stays.
    Crvx::ErrorStatus status() const { return status_; }
    Crvx::ErrorStatus fail(Crvx::ErrorStatus status);

private:
    FilerKind kind_;
    std::vector<DxfGroup> groups_;
    size_t next_ = 0;
    Crvx::ErrorStatus status_ = Crvx::eOk;
};
