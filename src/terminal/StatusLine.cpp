/*
 * Keeps one line of standard output up to date and lets messages on the error output pass above
 * it. show() remembers the text and write() draws it; message() wipes the line, prints, and draws
 * the remembered text again. The constructor makes the object the target of Qt's messages, so one
 * object is expected at a time.
 */
#include "terminal/StatusLine.h"

#include <QList>
#include <algorithm>
#include <cstdio>
#include <mutex>
#include <sys/ioctl.h>
#include <unistd.h>
#include <wchar.h>

namespace {

// As much of the text as has room. Many characters take two columns, some none.
QString cut(const QString &text, int columns) {
    const auto characters = text.toUcs4();
    int used = 0;
    for (qsizetype i = 0; i < characters.size(); ++i) {
        // wcwidth() answers -1 for what can't be printed, which must not give columns back.
        used += std::max(wcwidth(static_cast<wchar_t>(characters[i])), 0);
        // With 5 columns and three characters of width 2, the third brings the sum to 6, so two
        // are returned.
        if (used > columns)
            return QString::fromUcs4(reinterpret_cast<const char32_t *>(characters.data()), i);
    }
    return text;
}

constexpr char ClearLine[] = "\r\033[K";

// Recursive because warn() holds it while message() takes it again.
std::recursive_mutex lock; // guards what is shown, and by whom
const StatusLine *standing = nullptr;

void warn(QtMsgType, const QMessageLogContext &, const QString &text) {
    const std::lock_guard guard(lock);
    if (standing)
        standing->message(text);
}

} // namespace

StatusLine::StatusLine() : isTerminal_(isatty(STDOUT_FILENO)) {
    const std::lock_guard guard(lock);
    standing = this;
    qInstallMessageHandler(warn);
}

StatusLine::~StatusLine() {
    leave();
    qInstallMessageHandler(nullptr);
    const std::lock_guard guard(lock);
    standing = nullptr;
}

void StatusLine::show(const QString &text) {
    // A control character in a song's title must not reach the terminal.
    QString line = text;
    for (QChar &character : line)
        if (character.category() == QChar::Other_Control)
            character = u' ';
    const std::lock_guard guard(lock);
    // The player's clock may bring the same text again; without a terminal each repetition would
    // be one more line.
    if (line == shown_)
        return;
    shown_ = line;
    write();
}

void StatusLine::leave() {
    const std::lock_guard guard(lock);
    if (isTerminal_ && !shown_.isEmpty()) {
        std::fputs("\n", stdout);
        std::fflush(stdout);
    }
    shown_.clear();
}

void StatusLine::message(const QString &text) const {
    const std::lock_guard guard(lock);
    const bool isCovered = isTerminal_ && !shown_.isEmpty();
    if (isCovered) {
        // The two streams are buffered apart, so the wiping is flushed before the error output is
        // written.
        std::fputs(ClearLine, stdout);
        std::fflush(stdout);
    }
    std::fprintf(stderr, "%s\n", text.toUtf8().constData());
    if (isCovered)
        write();
}

void StatusLine::write() const {
    if (!isTerminal_) {
        std::fprintf(stdout, "%s\n", shown_.toUtf8().constData());
        std::fflush(stdout);
        return;
    }
    winsize size{};
    constexpr int UsualWidth = 80;
    const int columns =
        ioctl(STDOUT_FILENO, TIOCGWINSZ, &size) == 0 && size.ws_col > 0 ? size.ws_col : UsualWidth;
    // One column stays free: a full line could wrap, and the next "\r" would then return to the
    // wrong row.
    std::fprintf(stdout, "%s%s", ClearLine, cut(shown_, columns - 1).toUtf8().constData());
    std::fflush(stdout);
}
