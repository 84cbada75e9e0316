// The code names that one element of a cross-section carries.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class FieldList;

/// Code names in the order in which they were added, none of them empty or repeated; compared exactly.
///
/// A corridor has millions of elements and few different lists, so equal lists share one copy that lives as long as the
/// process. A list is as small as a pointer, and copying and comparing cost no more than with one.
class CodeList {
public:
    CodeList() = default;
    /// Takes the names in their order; empty and repeated ones are left out.
    explicit CodeList(const std::vector<std::string>& names);
    CodeList(std::initializer_list<std::string> names) : CodeList(std::vector<std::string>(names)) {}

    /// Adds a code. False, and nothing is added, when the code is empty or there already.
    bool add(std::string_view code);
    /// Removes a code; false when the list has no such code.
    bool remove(std::string_view code);
    void clear() { list_ = nullptr; }

    bool contains(std::string_view code) const;
    const std::vector<std::string>& names() const;
    bool empty() const { return !list_; }
    size_t size() const { return names().size(); }
    const std::string& operator[](size_t position) const { return names()[position]; }
    auto begin() const { return names().begin(); }
    auto end() const { return names().end(); }
    bool operator==(const CodeList&) const = default;

    void fields(FieldList& file);

private:
    friend struct std::hash<CodeList>;
    struct Shared;
    static const Shared* share(std::vector<std::string> names);

    const Shared* list_ = nullptr; // null: the empty list
};

template <> struct std::hash<CodeList> {
    size_t operator()(const CodeList& codes) const noexcept { return std::hash<const void*>()(codes.list_); }
};
