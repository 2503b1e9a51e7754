/*
 * Loads a list of unwanted words and looks for them in a text.
 */
#include "account/KeyWordFilter.h"

#include "platform/core/Bundle.h"

#include <QFile>
#include <algorithm>

namespace {

QString loadKeyWords() {
    QFile file(Bundle::pathForResource(QStringLiteral("isenword"), QStringLiteral("txt")));
    return file.exists() && file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

} // namespace

KeyWordFilter::KeyWordFilter() : KeyWordFilter(loadKeyWords()) {}

// simplified() turns line ends, tabs and runs of blanks into single blanks, so two lines "a" and
// "b  c" give a, b and c; an empty list gives no words.
KeyWordFilter::KeyWordFilter(const QString &wordList)
    : keyWords_(wordList.simplified().split(u' ', Qt::SkipEmptyParts)) {}

bool KeyWordFilter::hasSenseWords(const QString &text) const {
    return std::ranges::any_of(
        keyWords_, [&](const QString &word) { return text.contains(word, Qt::CaseInsensitive); });
}
