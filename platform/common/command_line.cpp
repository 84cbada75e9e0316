#include "platform/common/command_line.h"

#include "platform/common/reset.h"
#include "platform/common/text.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <map>

namespace {

PrintCapture* capture = nullptr;

using Variables = std::map<std::string, std::string>;

struct AbortHandler {
    std::function<void(const std::string&)> call;
};

} // namespace

PrintCapture::PrintCapture() : outer_(std::exchange(capture, this)) {}
PrintCapture::~PrintCapture() { capture = outer_; }

void printText(std::string_view text) {
    if (capture)
        capture->text_ += text;
    else {
        std::fwrite(text.data(), 1, text.size(), stdout);
        std::fflush(stdout);
    }
}

void cxutPrintf(const char* format, ...) {
    va_list arguments, again;
    va_start(arguments, format);
    va_copy(again, arguments);
    const int size = std::vsnprintf(nullptr, 0, format, arguments);
    va_end(arguments);
    std::string text(size > 0 ? size : 0, '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
    printText(text);
}

std::optional<std::string> cxedGetVar(std::string_view name) {
    const auto& variables = globalState<Variables>();
    const auto found = variables.find(upperCase(name));
    return found == variables.end() ? std::nullopt : std::optional(found->second);
}

void cxedSetVar(std::string_view name, std::string value) {
    globalState<Variables>()[upperCase(name)] = std::move(value);
}

void hostAbort(const std::string& text) {
    if (const auto handler = globalState<AbortHandler>().call) handler(text);
    std::fprintf(stderr, "%s\n", text.c_str());
    std::abort();
}

void setAbortHandler(std::function<void(const std::string&)> handler) {
    globalState<AbortHandler>().call = std::move(handler);
}
