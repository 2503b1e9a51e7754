#pragma once

#include <QString>

// The one line of a terminal that is written anew while something goes on. Where the output is no terminal,
// each text is a line of its own. While it stands, the warnings of the whole program go above it.
class StatusLine {
public:
    StatusLine();
    ~StatusLine();
    StatusLine(const StatusLine &) = delete;
    StatusLine &operator=(const StatusLine &) = delete;

    [[nodiscard]] bool isLive() const { return isTerminal_; }
    void show(const QString &text);          // cut to the width
    void leave();                            // what it shows stays; the next text begins a new line
    void message(const QString &text) const; // to the error output, above the line; any thread

private:
    void write() const;

    const bool isTerminal_;
    QString shown_;
};
