/*
 * Holds the string literals of the source code against the table of texts, in both directions. The
 * code is cut into tokens and its literals are sorted by the place where they stand. A place is
 * taken to hold keys if its parameter is named like one or if enough of its literals are known
 * keys, and then the rest must be known too. Chinese literals are checked apart from this.
 */
#include "Sources.h"
#include "look/PictureRecipe.h"
#include "platform/core/Bundle.h"

#include <gmock/gmock.h>

namespace {

// Key, simplified and traditional text, format arguments.
QList<QStringList> rowsOfTexts() {
    QList<QStringList> rows;
    // split() gives at least one field, so callers may use first() on a row. Further columns can
    // be lacking and are read with value().
    for (const auto &line : contentOf(Bundle::pathForResource("texts.tsv")).split(u'\n', Qt::SkipEmptyParts))
        rows.append(line.split(u'\t'));
    return rows.mid(1);
}

QStringList keysOfTexts() {
    QStringList keys;
    for (const auto &row : rowsOfTexts())
        keys += row.first();
    return keys;
}

TEST(Texts, EachStandsOnceInBothLanguagesWithTheSameArguments) {
    // Finds "%1", "%@", "%ld" and "%.1f", for example. The lists are compared in order, so a
    // translation that swaps two different arguments fails.
    const QString argument = R"((%(?:\.\d)?l*[@\ddfiu]))";
    for (const auto &row : rowsOfTexts()) {
        SCOPED_TRACE(qPrintable(row.first()));
        EXPECT_FALSE(row.value(1).isEmpty());
        EXPECT_FALSE(row.value(2).isEmpty());
        EXPECT_EQ(captures(row.value(1), argument), captures(row.value(2), argument));
    }
    auto keys = keysOfTexts();
    EXPECT_GT(keys.size(), 600);
    EXPECT_EQ(keys.removeDuplicates(), 0);
}

QString folderOf(const QString &file) {
    return file.section(u'/', 0, -2);
}

// The texts in quotation marks in the code by their places: an argument of a call, in one folder and in all
// of them, a column of a table, or a whole row ("all").
QMap<QString, QStringList> textsByPlace(const QMap<QString, QString> &sources) {
    // A bracket not yet closed: the place it stands for, and the commas met so far directly inside
    // it.
    struct Bracket {
        QString name;
        int column = 0;
    };
    // The tokens are strings, character literals, names and single signs. Character literals are
    // matched whole, or a '(' in one would open a bracket. Numbers are passed over.
    static const QRegularExpression word(
        R"re("((?:[^"\\\n]|\\.)*)"|'(?:[^'\\]|\\.)+'|[A-Za-z_][\w:]*|[^\s\w])re");
    // Unwrapped first, or the text would be filed under QStringLiteral and not under the call
    // around it.
    static const QRegularExpression wrapped(R"re(\bQStringLiteral\(("(?:[^"\\\n]|\\.)*")\))re");
    // These do not replace the name found before them.
    const QStringList notNames{"const", "auto", "return", "make", "add"};
    const auto isWhole = [](const QString &text) { // else it is a picture's name, or put together with others
        return !text.isEmpty() && text == text.trimmed() && !text.endsWith(u".png") &&
               !text.endsWith(u".jpg");
    };
    QMap<QString, QStringList> texts;
    for (const auto &[file, code] : sources.asKeyValueRange()) {
        QList<Bracket> open;
        QString name;
        QChar before;
        for (const auto &match : word.globalMatch(QString(code).replace(wrapped, R"(\1)"))) {
            const auto text = match.captured(1);
            const auto first = match.captured().front();
            const bool isBrace = first == u'{';
            // before is the last character of the previous token. A literal right after another
            // one continues it, so it is not filed as a text of its own.
            if (first == u'"' && before != u'"' && !open.isEmpty() && isWhole(text)) {
                const auto &[bracket, column] = open.last();
                // Each text is filed twice. The first argument of switchRow() in shell/settings
                // goes to " switchRow(0" and to "shell/settings switchRow(0", while a text
                // directly inside braces also goes to the place of the whole row.
                texts[bracket + QString::number(column)] += text;
                texts[bracket.endsWith(u'{') ? bracket + "all"
                                             : folderOf(file) + bracket + QString::number(column)] += text;
            } else if (isBrace && (before == u'=' || before == u':' || before == u')')) {
                // The file is part of the name here, which keeps tables of the same name in two
                // files apart.
                open.append({file + u' ' + name + first});
            } else if (isBrace && !open.isEmpty() && QString("{(,").contains(before)) {
                const auto &[bracket, column] = open.last();
                // Rows in a table get no number, so that their columns are counted together.
                // Inside a call the argument's number is kept.
                open.append({bracket + (bracket.endsWith(u'{') ? "" : QString::number(column)) + first});
            } else if (isBrace || first == u'(' || first == u'[') {
                open.append({u' ' + name + first});
            } else if (QString(")]}").contains(first) && !open.isEmpty()) {
                open.removeLast();
            } else if (first == u',' && !open.isEmpty()) {
                ++open.last().column;
            } else if (first.isLetter() && !notNames.contains(match.captured())) {
                name = match.captured();
            }
            before = match.captured().back();
        }
    }
    return texts;
}

// The arguments whose parameters say that they are keys, by their places in the folder.
QStringList placesOfKeys(const QMap<QString, QString> &sources) {
    // The parameters may hold one level of inner brackets. The places are written as
    // textsByPlace() writes them for a folder, so the two can be compared.
    static const QRegularExpression call(R"((\w+)\(((?:[^()]|\([^()]*\))*)\))");
    static const QRegularExpression key(R"(const (?:char \*|QString &)\w+Key$)");
    QStringList places;
    for (const auto &[file, code] : sources.asKeyValueRange())
        for (const auto &match : call.globalMatch(code))
            for (int column = 0; const auto &parameter : match.captured(2).split(u','))
                if (const int number = column++; parameter.contains(key))
                    places += folderOf(file) + u' ' + match.captured(1) + u'(' + QString::number(number);
    return places;
}

TEST(Texts, WhatTheCodeAsksForIsInTheTable) {
    const QStringList names{"TalentShow", "user_email", "Title"}; // of a partner, a field and a control
    const auto keys = keysOfTexts();
    const auto isKey = [&](const QString &text) { return keys.contains(text); };
    const auto sources = sourcesByName();
    const auto placesForKeys = placesOfKeys(sources);
    // Without this, a pattern that no longer fits would go unnoticed and the shares alone would
    // decide.
    ASSERT_THAT(placesForKeys, testing::Contains("shell/settings switchRow(0"));
    QSet<QString> found;
    for (const auto &[place, texts] : textsByPlace(sources).asKeyValueRange()) {
        // Where most texts are keys, all must be. A row may have another column or two.
        const double share = 1.0 * std::ranges::count_if(texts, isKey) / texts.size();
        // A whole row needs more than two thirds of keys, another place more than half: two keys
        // among three texts of a row are passed over, three among four are checked. No list is
        // empty, as a place comes into being with its first text.
        if (!placesForKeys.contains(place) && share <= (place.endsWith(u"all") ? 2.0 / 3 : 0.5))
            continue;
        for (const auto &text : texts)
            EXPECT_TRUE(isKey(text) || names.contains(text)) << qPrintable(text + " in " + place);
        found += QSet<QString>(texts.cbegin(), texts.cend());
    }
    // All but those that are put together, as "EffectLevel%1".
    EXPECT_GT(found.size(), keys.size() * 6 / 7);
}

// Else it is misspelt on one side.
TEST(Texts, EachIsAskedForByTheCode) {
    // These keys begin with a part that the code completes, so they need not occur as whole
    // literals.
    const QRegularExpression putTogether(
        "^(?:Picture_|EffectLevel|EffectHelp|AutoDown Quality |Online Music Quality |sidebarmenu )");
    QSet<QString> asked;
    for (const auto &code : sourcesByName())
        for (const auto &text : captures(code, R"re("((?:[^"\\\n]|\\.)*)")re"))
            asked += text;
    for (const auto &key : keysOfTexts())
        EXPECT_TRUE(asked.contains(key) || key.contains(putTogether)) << qPrintable(key);
}

TEST(Texts, ChineseInTheCodeIsLookedUpToo) {
    const QStringList tables{
        "effect-screens/cloud/TAGuideViewController.cpp", // look theirs up when they show it
        "shell/frames/GestureGuideController.cpp"};
    // The literals are compared as they are written in the source, hence the backslash before the
    // n.
    const QStringList neverShown{"值为空", "----------------%1 启动日志----%2------------\\n", "小编推荐"};
    const QString chinese = R"re("((?:[^"\\\n]|\\.)*[\x{4e00}-\x{9fff}](?:[^"\\\n]|\\.)*)")re";
    // The pattern calls itself for inner brackets, so a call is taken out up to its own closing
    // bracket.
    const QRegularExpression lookUp(R"(Bundle::text(\((?:[^()]++|(?1))*\)))");
    const auto pictures = Pictures::names();
    const auto keys = keysOfTexts();
    const auto sources = sourcesByName();
    for (const auto &file : sources.keys()) {
        if (file == "platform/core/CharacterSets.cpp") // weighs characters, and says nothing
            continue;
        // What is left once the look-ups are gone. A text that is looked up in one spot and used
        // bare in another of the same file is still found here.
        const auto strayed = captures(QString(sources[file]).remove(lookUp), chinese);
        for (const auto &text : captures(sources[file], chinese)) {
            if (neverShown.contains(text) || pictures.contains(text))
                continue;
            SCOPED_TRACE(qPrintable(text + " in " + file));
            EXPECT_TRUE(keys.contains(text));
            EXPECT_TRUE(tables.contains(file) || !strayed.contains(text));
        }
    }
}

} // namespace
