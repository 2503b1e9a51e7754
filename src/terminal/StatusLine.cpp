#include "terminal/StatusLine.h"

#include <QList>
#include <algorithm>
#include <cstdio>
#include <sys/ioctl.h>
#include <unistd.h>
#include <wchar.h>

namespace {

// As much of the text as has room. Many characters take two columns, some none.
QString cut(const QString &text, int columns) {
    const auto characters = text.toUcs4();
    int used = 0;
    for (qsizetype i = 0; i < characters.size(); ++i) {
        used += std::max(wcwidth(wchar_t(characters[i])), 0);
        if (used > columns)
            return QString::fromUcs4(reinterpret_cast<const char32_t *>(characters.data()), i);
    }
    return text;
}

constexpr char clearLine[] = "\r\033[K";

} // namespace

StatusLine::StatusLine() : isTerminal_(isatty(STDOUT_FILENO)) {}

void StatusLine::show(const QString &text) {
    // A control character in a song's title must not reach the terminal.
    QString line = text;
    for (QChar &character : line)
        if (character.category() == QChar::Other_Control)
            character = u' ';
    if (line == shown_)
        return;
    shown_ = line;
    write(shown_);
}

void StatusLine::leave() {
    if (isTerminal_ && !shown_.isEmpty()) {
        std::fputs("\n", stdout);
        std::fflush(stdout);
    }
    shown_.clear();
}

void StatusLine::message(const QString &text) const {
    if (isTerminal_) {
        std::fputs(clearLine, stdout);
        std::fflush(stdout);
    }
    std::fprintf(stderr, "%s\n", text.toUtf8().constData());
    if (isTerminal_)
        write(shown_);
}

void StatusLine::write(const QString &text) const {
    if (!isTerminal_) {
        std::fprintf(stdout, "%s\n", text.toUtf8().constData());
        std::fflush(stdout);
        return;
    }
    winsize size{};
    constexpr int usualWidth = 80;
    const int columns =
        ioctl(STDOUT_FILENO, TIOCGWINSZ, &size) == 0 && size.ws_col > 0 ? size.ws_col : usualWidth;
    std::fprintf(stdout, "%s%s", clearLine, cut(text, columns - 1).toUtf8().constData());
    std::fflush(stdout);
}
