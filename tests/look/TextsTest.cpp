#include "Sources.h"
#include "look/PictureRecipe.h"
#include "platform/core/Bundle.h"

#include <gmock/gmock.h>

namespace {

// Key, simplified and traditional text, format arguments.
QList<QStringList> rowsOfTexts() {
    QList<QStringList> rows;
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

TEST(Texts, WhatTheCodeAsksForIsInTheTable) {
    const auto keys = keysOfTexts();
    const auto sources = sourcesByName();
    // A folder's functions that take a key first and look it up themselves are told by that parameter's name.
    const auto folderOf = [](const QString &file) { return file.section(u'/', 0, -2); };
    QMap<QString, QStringList> takers;
    for (const auto &file : sources.keys())
        takers[folderOf(file)] += captures(
            sources[file], R"((\w+)\(const (?:char \*|QString &)(?:title|text|format|description)Key\b)");
    ASSERT_THAT(takers["shell/settings"], testing::Contains("switchRow"));

    qsizetype asked = 0;
    for (const auto &file : sources.keys()) {
        auto wanted = literalsGivenTo("Bundle::text", sources[file]);
        for (const auto &taker : takers[folderOf(file)])
            wanted += captures(sources[file], "\\b" + taker + R"re(\(\s*"([^"]+)")re");
        for (const auto &key : wanted)
            EXPECT_TRUE(keys.contains(key)) << qPrintable(key + " in " + file);
        asked += wanted.size();
    }
    EXPECT_GT(asked, 300);
}

TEST(Texts, ChineseInTheCodeIsLookedUpToo) {
    const QStringList tables{
        "effect-screens/cloud/TAGuideViewController.cpp", // look theirs up when they show it
        "shell/frames/GestureGuideController.cpp"};
    const QStringList neverShown{"值为空", "----------------%1 启动日志----%2------------\\n", "小编推荐"};
    const QString chinese = R"re("((?:[^"\\\n]|\\.)*[\x{4e00}-\x{9fff}](?:[^"\\\n]|\\.)*)")re";
    const QRegularExpression lookUp(R"(Bundle::text(\((?:[^()]++|(?1))*\)))");
    const auto pictures = Pictures::names();
    const auto keys = keysOfTexts();
    const auto sources = sourcesByName();
    for (const auto &file : sources.keys()) {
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
