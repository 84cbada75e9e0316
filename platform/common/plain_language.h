// The C library without the language that the host has set.
#pragma once

#include <locale.h>

/// Lets the C library write numbers and messages of this thread as in English for one scope: with a decimal point,
/// whatever language the host has set for its user.
class PlainLanguage {
public:
    PlainLanguage() : old_(uselocale(plain())) {}
    ~PlainLanguage() { uselocale(old_); }
    PlainLanguage(const PlainLanguage&) = delete;
    PlainLanguage& operator=(const PlainLanguage&) = delete;

private:
    static locale_t plain() {
        static const locale_t language = newlocale(LC_ALL_MASK, "C", nullptr);
        return language;
    }
    locale_t old_;
};
