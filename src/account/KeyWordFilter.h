#pragma once

#include <QStringList>

// Finds the words that a text for others to read must not hold. They stand in the resource isenword.txt,
// between blanks or line ends; without it every text passes.
class KeyWordFilter {
public:
    KeyWordFilter();
    explicit KeyWordFilter(const QString &wordList);

    [[nodiscard]] bool hasSenseWords(const QString &text) const; // in any case, also inside longer words
    [[nodiscard]] const QStringList &keyWords() const { return keyWords_; }

private:
    QStringList keyWords_;
};
