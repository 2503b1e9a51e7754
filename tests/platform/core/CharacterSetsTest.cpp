/*
 * Turns known names into the bytes of various character sets with ICU and checks that plainTexts()
 * and plainText() find the set by themselves and give the names back. The cases grow from single
 * names to lists whose members support each other, then to texts cut off at a fixed length and a
 * whole sheet with a repeated name. In all of them encoded() makes the bytes, and the set's name
 * is used just there and in messages.
 */
#include "platform/core/TextEncoding.h"

#include <gtest/gtest.h>
#include <unicode/ucnv.h>

namespace {

QByteArray encoded(const QString &text, const char *set) {
    auto error = U_ZERO_ERROR;
    UConverter *converter = ucnv_open(set, &error);
    // Four bytes for each UTF-16 unit are enough for the sets used here; what isn't needed is cut
    // off by the number of bytes that ICU answers.
    QByteArray bytes(text.size() * 4, '\0');
    bytes.truncate(ucnv_fromUChars(converter, bytes.data(), static_cast<int32_t>(bytes.size()),
                                   reinterpret_cast<const UChar *>(text.constData()),
                                   static_cast<int32_t>(text.size()), &error));
    ucnv_close(converter);
    // An unknown set makes ICU report an error and write nothing, so the test fails with the set's
    // name and goes on with an empty array.
    EXPECT_TRUE(U_SUCCESS(error)) << set;
    return bytes;
}

// Several names stand in one string, separated by '|'.
struct Names {
    const char *set;
    const char *names;
};

TEST(CharacterSets, AreKnownByASingleName) {
    const Names cases[] = {
        {"gb18030", "薛之谦|暖暖|枫|枫 (Live)|勇气|老狼|第二天堂|林俊杰|江南|K歌之王|恋爱ing|陶喆 - 天天|"
                    "张学友&邓丽君|不能说的秘密(电影原声)|1874|张國榮|聽海"},
        {"big5", "張惠妹|聽海|鄧麗君|月亮代表我的心|光陰的故事|海闊天空|五月天|周杰倫 - 七里香"},
        {"windows-1252", "Déjà vu|Coração|Café|Größenwahn|Don’t Stop ’Til You Get Enough|“Heroes”|Été|Björk|"
                         "À bout de souffle|¿Dónde estás?|Mötley Crüe|l'été à|DIE ÄRZTE|EMOÇÕES|"
                         "RACINE CARRÉE|Concerto Nº 2|It´s My Life|£|E=MC²|thirty letters that end with é"},
        {"utf-8",
         "薛之谦|暖暖|聽海|Déjà vu|Don’t Stop|Романс|Земфира|사랑했지만|さくら|Ελλάδα|Dvořák|Škoda|İzmir|"
         "Nº 2|E=MC²|8½|1ª Parte|£|÷|Khatru · Live|Rock ´n´ Roll|Hawaiʻi|Oʻzbekiston|Façade|KoЯn|Дом|ATTĒLS"},
        {"windows-1251", "Подмосковные вечера|Земфира|Звезда по имени Солнце|ГРУППА КРОВИ|ВЫХОДА НЕТ"},
        {"shift_jis", "宇多田ヒカル|スピッツ|となりのトトロ"},
        {"euc-kr", "소녀시대 다시 만난 세계|사랑했지만 김광석"},
    };
    // Each name goes in as a list of one, so it can't lean on its neighbours.
    for (const auto &[set, names] : cases)
        for (const QString &name : QString::fromUtf8(names).split(u'|'))
            EXPECT_EQ(plainTexts({encoded(name, set)}), QStringList(name)) << set;
}

// Alone, some of these make sense in another set, too.
TEST(CharacterSets, AreKnownByAllNamesTogether) {
    const Names cases[] = {
        {"big5", "浮誇|陳奕迅|認了吧"},
        {"big5", "雪|譚詠麟|愛在深秋"},
        {"gb18030", "羅文|鐵血丹心"},
        {"gb18030", "夜の街を歩きながら|走在夜晚的街道上|君の声を思い出す|想起了你的声音"},
        {"euc-kr", "아리랑|조용필|단발머리"},
        {"euc-jp", "千本桜|初音ミク"},
        {"windows-1255", "ירושלים של זהב|עופרה חזה|הללויה"},
        {"windows-1254", "Şımarık|Kuzu Kuzu|Yalnızım Dostlarım"},
        {"windows-1250", "Długość dźwięku samotności|Myslovitz|Miłość w czasach popkultury"},
        {"iso-8859-2", "Dziwny jest ten świat|Czesław Niemen"},
        {"windows-1250", "Fără tine|Când vine noaptea|Într-o noapte"},
    };
    for (const auto &[set, names] : cases) {
        QByteArrayList bytes;
        for (const QString &name : QString::fromUtf8(names).split(u'|'))
            bytes.append(encoded(name, set));
        // Compared as one joined string, so the order and number of the names must be right as
        // well.
        EXPECT_EQ(plainTexts(bytes).join(u'|'), QString::fromUtf8(names)) << set;
    }
    // Sets may differ within one list, and an empty text keeps its place.
    const auto mixed = plainTexts({encoded("认真的雪", "utf-8"), encoded("薛之谦", "gb18030"), "", "1"});
    EXPECT_EQ(mixed, QStringList({"认真的雪", "薛之谦", "", "1"}));
}

TEST(CharacterSets, AreKnownByTextsThatOldTagsCutOff) {
    constexpr qsizetype Room = 30;
    const Names cases[] = {
        {"gb18030", "说好的幸福呢(2008世界巡回演唱会现场版)"},
        {"big5", "我不願讓你一個人 (電影原聲帶精選集)"},
        {"utf-8", "说好的幸福呢现场版本"},
        {"windows-1251", "Звезда по имени Солнце (концерт)"},
    };
    for (const auto &[set, name] : cases) {
        const QString whole = QString::fromUtf8(name);
        // first() needs at least 30 bytes, so a new case must be that long. The cut may split a
        // character: in the first case 29 bytes hold whole ones and the last byte is half of the
        // next.
        const QString read = plainTexts({encoded(whole, set).first(Room)}).first();
        // A split character has to be left out; a replacement sign in its place would no longer be
        // a beginning of the name.
        EXPECT_TRUE(whole.startsWith(read)) << set << ' ' << read.toStdString();
        // Encoded again, the text may lack 2 bytes at most, so no whole text is given up for the
        // sake of its end. The first case comes to 29.
        EXPECT_GE(encoded(read, set).size(), Room - 2) << set;
    }
}

// The singer's name stands at every song, and alone it looks Korean.
TEST(CharacterSets, AreNotTakenFromWhatIsRepeated) {
    // The singer stands here once and again at each of the four tracks, five times in all, while
    // each title comes once.
    QString sheet = "PERFORMER \"林俊杰\"\r\nTITLE \"第二天堂\"\r\nFILE \"CDImage.ape\" WAVE\r\n";
    for (const char *title : {"江南", "害怕", "子弹列车", "豆浆油条"})
        sheet += QStringLiteral("  TRACK 01 AUDIO\r\n    TITLE \"%1\"\r\n    PERFORMER \"林俊杰\"\r\n")
                     .arg(QString::fromUtf8(title));
    EXPECT_EQ(plainText(encoded(sheet, "gb18030")), sheet);
}

} // namespace
