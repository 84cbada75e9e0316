#include "platform/attributes/name_handle.h"

#include "platform/framework/application.h"
#include "platform/framework/resource_texts.h"
#include "platform/host/db/field_list.h"

#include <deque>
#include <map>
#include <unordered_map>

namespace {
struct NameTable {
    std::deque<std::string> texts;                            // never move
    std::unordered_map<std::string_view, NameHandle> handles; // the keys are these texts
    std::map<NameHandle, std::string> fixed;
};
} // namespace

static NameTable& names() {
    static NameTable table;
    return table;
}

NameHandle nameHandle(std::string_view text) {
    if (text.empty()) return 0;
    NameTable& table = names();
    if (const auto known = table.handles.find(text); known != table.handles.end()) return known->second;
    const auto handle = static_cast<NameHandle>(firstTextHandle + table.texts.size());
    table.handles.emplace(table.texts.emplace_back(text), handle);
    return handle;
}

static std::string fixedNameText(NameHandle name) {
    const auto number = static_cast<int32_t>(name);
    std::string text = resourceText({number, "RvcvBase130"});
    for (const TesAppDbx* application : startedApplications())
        if (text.empty()) text = resourceText({number, application->name()});
    return text;
}

const std::string& nameText(NameHandle name) {
    static const std::string none;
    NameTable& table = names();
    if (isFixedName(name)) {
        std::string& text = table.fixed[name];
        if (text.empty()) text = fixedNameText(name);
        return text;
    }
    const size_t index = name - firstTextHandle;
    return name != 0 && index < table.texts.size() ? table.texts[index] : none;
}

void fileName(FieldList& file, NameHandle& name) {
    NameHandle number = isFixedName(name) ? name : 0;
    file.value(number);
    std::string text = number == 0 ? nameText(name) : "";
    if (number == 0) file.value(text);
    if (!file.reading()) return;
    name = isFixedName(number) ? number : nameHandle(text);
}
