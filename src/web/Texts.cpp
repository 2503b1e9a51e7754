#include "web/Texts.h"

#include <array>
#include <glib.h>

std::string textOf(const char *text) {
    return text ? text : "";
}

std::string beginningOf(const char *text, int letters) {
    const char *end = text ? text : "";
    while (*end && letters-- > 0)
        end = g_utf8_next_char(end);
    return text ? std::string(text, end) : "";
}

std::vector<double> numbersOf(const std::string &text) {
    std::vector<double> numbers;
    for (const char *at = text.c_str(); *at;) {
        char *end = nullptr;
        numbers.push_back(g_ascii_strtod(at, &end));
        if (end == at)
            return {};
        at = *end == ',' ? end + 1 : end;
    }
    return numbers;
}

std::string wordOf(double number) {
    std::array<char, G_ASCII_DTOSTR_BUF_SIZE> text{};
    return g_ascii_dtostr(text.data(), text.size(), number);
}
