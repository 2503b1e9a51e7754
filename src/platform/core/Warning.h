#pragma once

#include "platform/core/Notice.h"

// A text that stands in the program.
class FixedText {
public:
    consteval FixedText(const char *text) : text_(text) {}
    [[nodiscard]] QString string() const { return QString::fromUtf8(text_); }

private:
    const char *text_;
};

// A part of a warning that isn't always the same. It may name songs, folders and addresses.
struct WarningValue {
    WarningValue(const QString &text = {}) : whole(text) {}
    WarningValue(int number) : whole(QString::number(number)), harmless(whole) {}

    QString whole;
    QString harmless = QStringLiteral("…"); // what strangers may know of it
};

// Tells whoever runs the program that something went wrong; each "%" in the text stands for a value. Any
// thread. The log file gets only what is harmless, since the user may send it to others.
void warn(FixedText text, const QList<WarningValue> &values = {});

namespace Notices {
// On the main thread, as the log file gets it.
inline constexpr Notice<QString> ProgramWarned{u"ProgramWarned"};
} // namespace Notices
