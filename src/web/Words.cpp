/*
 * Splits a line from the player into decoded words, and encodes, joins and prints those that go
 * back.
 */
#include "web/Words.h"

#include <cstdio>
#include <glib.h>

Words wordsOf(const std::string &line) {
    Words words;
    auto **parts = g_strsplit(line.c_str(), " ", -1);
    for (auto **part = parts; *part; ++part) {
        auto *word = g_uri_unescape_string(*part, nullptr);
        words.emplace_back(word ? word : "");
        g_free(word);
    }
    g_strfreev(parts);
    return words;
}

void tellPlayer(const Words &words) {
    std::string line;
    for (const auto &word : words) {
        auto *part = g_uri_escape_string(word.c_str(), nullptr, FALSE);
        if (!line.empty())
            line += ' ';
        line += part;
        g_free(part);
    }
    std::puts(line.c_str());
    // Output into a pipe waits in a buffer, so without this the player would get the line late.
    std::fflush(stdout);
}
