// The host's command line, its variables, and its abort.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

/// Prints exactly this text, without a line feed of its own. A name is an argument, never the format.
[[gnu::format(printf, 1, 2)]] void cxutPrintf(const char* format, ...);

/// Takes what is printed while it lives, in place of the terminal: for tests.
class PrintCapture {
public:
    PrintCapture();
    ~PrintCapture();
    PrintCapture(const PrintCapture&) = delete;
    PrintCapture& operator=(const PrintCapture&) = delete;

    std::string text() const { return text_; }

private:
    friend void printText(std::string_view text);
    std::string text_;
    PrintCapture* outer_;
};

/// A variable of the host, like "CPROFILE", the name of the current profile; none when it is not set. Names ignore
/// case.
std::optional<std::string> cxedGetVar(std::string_view name);
void cxedSetVar(std::string_view name, std::string value);

/// Reports a programming error: the text is printed and the process ends, or a test's handler throws.
[[noreturn]] void hostAbort(const std::string& text);
void setAbortHandler(std::function<void(const std::string&)> handler);
