#pragma once

#include <clocale>

/// Makes the calling thread's locale a UTF-8 one while it lives. libarchive takes names through the
/// locale, and loses them, or crashes, where that is plain "C".
class Utf8Locale {
public:
    Utf8Locale() : m_locale(newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr)), m_before(uselocale(m_locale)) {}
    ~Utf8Locale() {
        uselocale(m_before);
        if (m_locale) freelocale(m_locale);
    }
    Utf8Locale(const Utf8Locale&) = delete;
    Utf8Locale& operator=(const Utf8Locale&) = delete;

private:
    locale_t m_locale;
    locale_t m_before;
};
