#pragma once

#include <libsoup/soup.h>
#include <string>
#include <vector>

// Between the engine's texts and ours.
[[nodiscard]] std::string textOf(const char *text); // empty for none
[[nodiscard]] std::string textOf(SoupMessageHeaders *headers, const char *name);
[[nodiscard]] std::string beginningOf(const char *text, int letters); // what a page makes up has any length
[[nodiscard]] std::vector<double> numbersOf(const std::string &text); // as scripts write them: "1.5,2"
[[nodiscard]] std::string wordOf(double number);
// Of an address, for the user to read: one that may pass for another stays in code. Empty where nobody has
// any.
[[nodiscard]] std::string siteNameOf(const std::string &address);
