/*
 * Builds each warning twice, complete for the program's own output and harmless for the notice
 * that is posted to the main thread.
 */
#include "platform/core/Warning.h"

#include <QDebug>

void warn(FixedText text, const QList<WarningValue> &values) {
    const auto parts = text.string().split(u'%');
    QString whole = parts[0];
    QString harmless = parts[0];
    for (qsizetype i = 1; i < parts.size(); ++i) {
        // The gap before part i takes value i - 1. A value that wasn't given is empty in the one
        // text and "…" in the other.
        const WarningValue value = values.value(i - 1);
        whole += value.whole + parts[i];
        harmless += value.harmless + parts[i];
    }
    qWarning("%s", qUtf8Printable(whole));
    Notices::ProgramWarned.postOnMain(harmless);
}
