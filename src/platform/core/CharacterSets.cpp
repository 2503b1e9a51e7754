/*
 * Guesses the character set of texts by comparing likelihoods. Words takes the distinct words with
 * bytes beyond ASCII out of the texts; Judge decodes them in each candidate set and adds the
 * logarithm of the candidate's share of all texts to that of each character's likelihood, given
 * the one before it. Unicode, the languages written with letters and the East Asian sets each have
 * a likelihood function of their own. The largest sum wins, and on a tie the candidate weighed
 * first stays.
 */
#include "platform/core/CharacterSets.h"

#include "platform/core/TextEncoding.h"

#include <QHash>
#include <QSet>
#include <array>
#include <cmath>
#include <limits>

namespace {

// Nearly any bytes are text in several sets, but in the wrong one they make characters that hardly anybody
// writes. How likely a character is comes from its group's share of all texts, spread over the whole group.
enum Group {
    // The values serve as bit numbers in groupsOf_ and as indexes in sizes_. GroupCount must stay
    // last, and a quint16 has room for 16 groups.
    EverydayChinese,
    Simplified,
    RareSimplified,
    Traditional,
    RareTraditional,
    Kana,
    Kanji,
    RareKanji,
    EverydayHangul,
    Hangul,
    Punctuation,
    GroupCount
};

// In both scripts.
constexpr QStringView EverydayChineseCharacters =
    u"的一是不了我你在有人他她它这來来個个上们們中大为為和国國地到以说說時时要就出会會可也对對生能而子那得"
    u"于於着著下自之年过過发發后後作里裡用道行所然家种種事成方多经經么麼去学學如都同现現当當没沒动動面起看"
    u"定天分还還进進好小部其些主样樣理心本前开開但因只从從想实實日月星风風雨雪花海山水云雲春夏秋冬夜晚早光"
    u"明爱愛情恋戀歌曲梦夢泪淚笑哭吻手眼空飞飛鸟鳥鱼魚马馬龙龍红紅白黑蓝藍绿綠黄黃金银銀世界路车車城市乡鄉"
    u"故传傳奇朋友母亲親孩女男少青老新旧舊长長远遠高王李张張刘劉陈陳林周华華杰倫伦群选選集精专專辑輯演唱版"
    u"题題电電影音乐樂谁誰再见見给給让讓别別最真等无無什与與幸福快温溫柔寂寞孤单單永忘记記难難离離回相信思"
    u"念二三四五六七八九十百千万萬第两兩几幾东東南西北左右内內外吴吳赵趙郑鄭杨楊许許何曹严嚴谢謝苏蘇叶葉梁"
    u"韩韓唐冯馮邓鄧罗羅宋徐孙孫胡郭蔡彭曾萧蕭田潘杜江汪汤湯侯邵孟龚龔贺賀古石火木土玉珠宝寶衣食饭飯茶酒门"
    u"門窗房屋楼樓桥橋街村船河湖洋岛島沙草树樹竹梅兰蘭菊桃柳荷香玫瑰蝴蝶蜂猫貓狗虎牛羊鸡雞兔声聲琴笛鼓弦舞"
    u"步走跑跳坐站停留送逢遇寻尋找望忆憶怀懷恨怨愁苦甜酸痛伤傷悲喜怒惊驚怕勇敢倔强強痴狂醉醒睡眠晨朝夕暮昨"
    u"今岁歲季节節美丽麗漂亮善良纯純洁潔静靜安宁寧平凡普通特浪漫由沉默疯瘋傻笨聪聰坚堅变變化熟圆圓满滿缺破"
    u"碎断斷连連结結束始终終局剧劇场場英雄将將军軍战戰士兵刀剑劍侠俠仙神鬼魔佛禅禪儿兒童爷爺奶爸妈媽哥姐弟"
    u"妹叔婆娘妻夫板师師傅客宾賓君臣皇帝宫宮请請听聽弹彈吹打拉写寫读讀画畫书書纸紙笔筆字诗詩词詞句章篇页頁"
    u"号號首原创創翻混串烧燒联聯欢歡庆慶典礼禮堂舍教室课課牵牽抱拥擁握放关關闭閉转轉身背肩脸臉颜顏色彩虹晴"
    u"阴陰雷闪閃冰霜露雾霧烟煙尘塵埃灰暗淡浓濃深浅淺轻輕重慢急忙闲閒懒懶累疲倦休息果暖或者愿願虽雖怎才应該该"
    u"须須必京广廣州港台湾灣臺昆藏疆蒙";
constexpr QStringView EverydayHangulSyllables =
    u"이다는을가에의은하고사랑지나그대너내리기아도로한서해어우를날밤시자면인일들정말게만라안있여보수오마음"
    u"없길눈별노소년녀좋봄비네니스야러거주장부구제상세전요려미무성던더데모원신선것때생각당처울치저와과연진"
    u"동화준바람운영히심된될할잊못같끝빛꿈손혼순간첫번두늘달꽃강산물불새집친습합트터문않드션으크프표실작입"
    u"파역함버키중명형식행설경디업열호목레록개블출류변했테타단조환료브필현추재체공읽유편봐루방탄피땀김광석"
    u"른즈붉용남걸텔퍼넘효백총맞럼승억휘임박윤훈태난알픽약양법븐핑투잘볼빨춘줄든천금까월토향외웃욕죽건관국"
    u"군권귀규급논능답독돈돌둘떠또램렇롭림막많망매먹며멀몇묻밖뱅벌병복본북붙쁜살색속숨슬쉬십쓰씨앞언얼옛옆"
    u"온왕왜육율응익잃적절점족존종좀죄줘증질짜짝쪽찾채책초최축충침큼탁통팔평폭품풍학항허협혹홀황회획후흐흔"
    u"희힘";

struct Characters {
    Group group;
    QStringView all;
};
constexpr Characters Lists[] = {
    {EverydayChinese, EverydayChineseCharacters},
    {EverydayHangul, EverydayHangulSyllables},
    {Kana, u"ー"}, // the others have rows of their own
    {Punctuation, u"，。、！？：；（）《》「」『』“”‘’…—·～　【】〈〉＆－＋／"},
};

// The charts of each set have the common characters in their first rows.
struct Rows {
    // first and last are lead bytes, both included; the constructor of EastAsianCharacters tries
    // the second bytes 0x40 to 0xfe for each.
    Group group;
    const char *set;
    int first, last;
};
constexpr Rows Charts[] = {
    {Simplified, "gb2312", 0xb0, 0xd7}, {RareSimplified, "gb2312", 0xd8, 0xf7},
    {Traditional, "big5", 0xa4, 0xc6},  {RareTraditional, "big5", 0xc9, 0xf9},
    {Kana, "euc-jp", 0xa4, 0xa5},       {Kanji, "euc-jp", 0xb0, 0xcf},
    {RareKanji, "euc-jp", 0xd0, 0xf4},  {Hangul, "euc-kr", 0xb0, 0xc8},
};

// Which part of a set's texts the characters of a group make.
struct Share {
    Group group;
    double part;
};
struct EastAsianSet {
    const char *name;
    double part; // of all texts that name no set
    std::array<Share, 5> shares;
};
// Four shares are given and the array has five places, so the last one has a part of 0. That never
// exceeds the floor in likelihood() and changes nothing.
constexpr std::array<Share, 5> Japanese{{{Kana, .55}, {Kanji, .4}, {RareKanji, .01}, {Punctuation, .02}}};
// A set may stand here twice with different shares: each entry is weighed by itself and the better
// one counts.
constexpr EastAsianSet EastAsianSets[] = {
    {"gb18030",
     .9,
     {{{EverydayChinese, .35},
       {Simplified, .59},
       {Traditional, .04},
       {RareSimplified, .015},
       {Punctuation, .02}}}},
    {"gb18030", // Japanese songs, and their lyrics with a translation
     .0002,
     {{{Kana, .45}, {EverydayChinese, .25}, {Simplified, .25}, {Traditional, .02}, {Punctuation, .02}}}},
    {"big5-hkscs",
     .1,
     {{{EverydayChinese, .6}, {Traditional, .35}, {RareTraditional, .015}, {Punctuation, .02}}}},
    {"windows-949", .001, {{{EverydayHangul, .9}, {Hangul, .08}, {Punctuation, .02}}}},
    {"windows-31j", .01, Japanese},
    {"euc-jp", .0002, Japanese},
};

// One such character adds ln 1e-9, about -20.7, to the sum. It is less than the rarest proper
// character gets (1e-8), so a set that can't read the bytes falls behind quickly.
constexpr double Damaged = 1e-9;
constexpr double Half = 1e-4; // a character at the end of an old tag
constexpr double Unusual = 1e-5;

// Knows the groups of every character in the basic plane and the size of each group. Building it
// decodes whole charts, which is why inEastAsianText keeps a single static one.
class EastAsianCharacters {
public:
    EastAsianCharacters() {
        for (const auto &[group, all] : Lists)
            add(group, all);
        for (const auto &[group, set, first, last] : Charts) {
            QByteArray rows;
            // The line break after each pair keeps a pair that the set doesn't have from
            // swallowing the first byte of the next. What such pairs leave behind, replacement
            // characters and ASCII, is dropped in add.
            for (int row = first; row <= last; ++row)
                for (int column = 0x40; column < 0xff; ++column)
                    rows.append(static_cast<char>(row)).append(static_cast<char>(column)).append('\n');
            add(group, decodedText(rows, set));
        }
    }

    [[nodiscard]] double likelihood(char32_t character, const EastAsianSet &set) const {
        constexpr double Rarest = 1e-8;
        constexpr double RarestChinese = 3e-7;
        // The table ends with the basic plane; an emoji or a rare ideograph beyond it gets the
        // floor.
        if (character >= groupsOf_.size())
            return Rarest;
        double likelihood = QChar::script(character) == QChar::Script_Han ? RarestChinese : Rarest;
        // A character may be in several groups, as the charts also contain everyday characters;
        // the best share counts. A share of .4 over a group of 4000 gives each character 1e-4.
        // Where the bit is set the size is at least 1, so nothing is divided by zero.
        for (const auto &[group, part] : set.shares)
            if ((groupsOf_[character] >> group & 1) != 0)
                likelihood = std::max(likelihood, part / sizes_[group]);
        return likelihood;
    }

private:
    // Counts a character once in a group however often it comes, since sizes_ must be the number
    // of different characters.
    void add(Group group, QStringView characters) {
        for (const QChar character : characters) {
            quint16 &groups = groupsOf_[character.unicode()];
            if (character.unicode() < 0x80 || character == QChar::ReplacementCharacter ||
                (groups >> group & 1) != 0)
                continue;
            groups |= 1 << group;
            ++sizes_[group];
        }
    }

    std::array<quint16, 0x10000> groupsOf_{}; // a bit for each
    std::array<int, GroupCount> sizes_{};
};

bool isAscii(char32_t character) {
    return character < 0x80;
}

// The controls from 0x80 to 0x9f count as well: iso-8859-2 turns bytes of that range into them,
// where windows-1250 has letters and quotes.
bool isDamage(char32_t character) {
    const auto category = QChar::category(character);
    return character == QChar::ReplacementCharacter || (character >= 0x80 && character < 0xa0) ||
           category == QChar::Other_NotAssigned || category == QChar::Other_PrivateUse;
}

bool isAsciiLetter(char32_t character) {
    return isAscii(character) && QChar::isLetter(character);
}

double inEastAsianText(char32_t character, char32_t before, const EastAsianSet &set) {
    static const EastAsianCharacters characters;
    constexpr double WithinAWord = .03; // of Latin letters
    // ASCII is the same in all these sets and mostly costs nothing. Only a switch between Latin
    // letters and others within a word does: in "Love爱" the last character is multiplied by .03,
    // in "爱Love" the "L" gets .03 and "ove" 1 each.
    if (isAscii(character))
        return isAsciiLetter(character) && !isAscii(before) ? WithinAWord : 1;
    return characters.likelihood(character, set) * (isAsciiLetter(before) ? WithinAWord : 1);
}

// What is written with letters. Sets that share their letters' numbers are told apart by the languages for
// which they were made.
struct Language {
    double part; // of all texts that name no set
    // With one name given the second is null, and likeliestCharacterSet passes over it. The second
    // set starts with a tenth of the language's part.
    std::array<const char *, 2> sets;
    QStringView letters; // beyond ASCII, the most frequent ones first
};
constexpr const char *Western = "windows-1252";
constexpr const char *Central = "windows-1250";
constexpr const char *OldCentral = "iso-8859-2";
constexpr const char *Turkish = "windows-1254";
constexpr const char *Baltic = "windows-1257";
constexpr const char *Cyrillic = "windows-1251";
constexpr const char *OldCyrillic = "koi8-r";
// The order of the letters is data: frequency() derives everything from a letter's place in its
// list. Several languages may name the same set, which then wins through the one that fits best.
constexpr Language Languages[] = {
    {.08, {Western}, u"éüöäóáíèñçàúãêåøôëæâïîõûìòùœºªýðþÿ"}, // any of them, and words of others
    {.04, {Western}, u"éèàêçôîâùûëïœ"},                      // French
    {.04, {Western}, u"üäößé"},                              // German
    {.05, {Western}, u"óáúíéñºüª"},                          // Spanish
    {.05, {Western}, u"ãçáúíéêóõâàôºª"},                     // Portuguese
    {.01, {Western}, u"àèùòìéºª"},                           // Italian
    {.02, {Western}, u"äöåé"},                               // Swedish and Finnish
    {.02, {Western}, u"øåæé"},                               // Danish and Norwegian
    {.008, {Western}, u"ðíáóúæýöþé"},                        // Icelandic
    {.002, {Central, OldCentral}, u"łęóśńążćź"},             // Polish
    {.002, {Central, OldCentral}, u"áíšéřčžěýůúňóťďľäôĺŕ"},  // Czech and Slovak
    {.003, {Central, OldCentral}, u"áéöíóőüúű"},             // Hungarian
    {.002, {Central, OldCentral}, u"ăţşîâ"},                 // Romanian
    {.002, {Central, OldCentral}, u"čšžćđ"},                 // Croatian and its neighbours
    {.003, {Turkish}, u"ıçüşğöİ"},
    {.0001, {Baltic}, u"ųėšžčįąūę"},                                       // Lithuanian
    {.0001, {Baltic}, u"āēšīņūļžčķģ"},                                     // Latvian
    {.003, {Cyrillic, OldCyrillic}, u"аиеонрстклвпмйудьбыязгчжфшхюцэщёъ"}, // Russian
    {.0002, {Cyrillic}, u"анорікитсевлупмдьбзягйчшфжцхєюїщґ"},             // Ukrainian
    {.0001, {Cyrillic}, u"аиеорнкступвлмдјбзгшчцњжљфхћџђ"},                // Serbian
    {.0003, {"windows-1253"}, u"αοτινεκρσμηπάλςίυγδόέήφωβχύθζώξψ"},
    {.0002, {"windows-1255"}, u"יוהתרלמאנבקשפסדגטעחצםןכזךףץ"},
    {.0003, {"windows-1256"}, u"اليورمنتةبسدكفجعأقهغحشصطخزإثىضذظئءآؤپچگژ"},
};

// How frequent a letter is among those beyond ASCII.
double frequency(char32_t letter, QStringView letters) {
    constexpr double Rare = 5e-4, Steepness = 3.3;
    const auto find = [&](char32_t one) { return letters.indexOf(QChar(static_cast<char16_t>(one))); };
    // A capital is found by its small form, "Ä" by "ä". The letter itself is looked up too because
    // the small form of "İ" is the ASCII "i", which isn't in the Turkish list.
    const qsizetype rank = std::max(find(letter), find(QChar::toLower(letter)));
    // Each letter is "next" times as frequent as the one before it. German has five, so next is
    // exp(-.66), about .52, and "ü" gets .48, "ä" .25 and "ö" .13. For a list of any length the
    // sum is 1 - exp(-3.3), about .96, so long alphabets have no advantage over short ones.
    const double next = std::exp(-Steepness / double(letters.size()));
    return rank < 0 ? Rare : std::pow(next, double(rank)) * (1 - next);
}

// Some letters and accents belong to no script.
bool hasChangedScript(char32_t character, char32_t before) {
    // Unknown, Inherited and Common are the lowest values of QChar::Script, so what is greater is
    // a real script. The 0 that stands before a word's first character is Common and never makes a
    // change.
    const auto script = QChar::script(character), scriptBefore = QChar::script(before);
    return script > QChar::Script_Common && scriptBefore > QChar::Script_Common && script != scriptBefore;
}

bool isVowel(char32_t latin) {
    // "É" decomposes into "E" and its accent, of which the "E" is compared as "e". Letters such as
    // "ø" and "æ" don't decompose and so are in the list themselves.
    const QString parts = QChar::decomposition(latin);
    const char32_t bare = QChar::toLower(parts.isEmpty() ? latin : parts.front().unicode());
    return QStringView(u"aeiouyæøœı").contains(QChar(static_cast<char16_t>(bare)));
}

// Makes capitals after the beginning of a word costly, which helps to tell windows-1251 from
// koi8-r, where small and capital letters have changed places: "Мир" written in the first reads
// "лХП" in the second, and "Х" and "П" cost .003 each. An ASCII capital after an ASCII letter, as
// in "McCoy", costs nothing.
double inItsCase(char32_t letter, char32_t before) {
    constexpr double CapitalWithinAWord = .003;
    constexpr char32_t WithoutSmallLetter = U'İ'; // but an ASCII one
    const bool isWithinAWord =
        isAscii(letter) ? !isAscii(before) && QChar::isLower(before) : QChar::isLetter(before);
    return QChar::isUpper(letter) && isWithinAWord && letter != WithoutSmallLetter ? CapitalWithinAWord : 1;
}

double atItsPlace(char32_t letter, char32_t before) {
    if (QChar::script(letter) != QChar::Script_Latin)
        return QChar::isLetter(before) ? 1 : .15;
    // Accents stand among letters without one.
    const bool isAfterAccent = !isAscii(before) && QChar::script(before) == QChar::Script_Latin;
    // In "für" the "ü" is a vowel after a consonant and gets .4. At the beginning of a word, or
    // next to a letter of its own kind, it would get .1, and right after another accented letter
    // .03, since runs of accented letters are typical of bytes read in the wrong set.
    return isAfterAccent ? .03 : !QChar::isLetter(before) ? .1 : isVowel(letter) != isVowel(before) ? .4 : .1;
}

bool isOneOf(QStringView characters, char32_t character) {
    return character <= 0xffff && characters.contains(QChar(static_cast<char16_t>(character)));
}

double inWord(char32_t character, char32_t before, double ofLetter, double ofSign) {
    constexpr QStringView Punctuation = u"‘’“”–—…", SignsBeforeLetters = u"\u00a0¡¿«´·°";
    constexpr double LetterAfterSign = .02, ScriptAfterAnother = 1e-7;
    if (hasChangedScript(character, before))
        return ScriptAfterAnother;
    // Catches UTF-8 read as single letters: "é" becomes "Ã©" in windows-1252, and a letter right
    // after the "©" costs .02. Quotes, dashes and signs such as "¿" may well stand before a letter
    // and are excepted.
    const bool isAfterSign = QChar::isLetter(character) && !isAscii(before) && !QChar::isLetter(before) &&
                             !isOneOf(Punctuation, before) && !isOneOf(SignsBeforeLetters, before);
    const double asLetter = inItsCase(character, before) * (isAfterSign ? LetterAfterSign : 1);
    if (isAscii(character))
        return asLetter;
    if (QChar::isLetter(character))
        return ofLetter * asLetter * atItsPlace(character, before);
    // The seven punctuation characters share .1, about .014 each; other signs get what the caller
    // thinks of them.
    return isOneOf(Punctuation, character) ? .1 / double(Punctuation.size()) : ofSign;
}

// Tells the ordinary signs, worth .001 in inLanguage, from the odd ones, worth 1e-5. Letters never
// depend on it, as inWord deals with them first.
bool isSign(char32_t character) {
    constexpr char32_t FirstOther = 0x2000;
    return isOneOf(u"\u00a0¡¢£¥§©«®°±²³´µ¶·¹»¼½¾¿×÷", character) || character >= FirstOther;
}

double inLanguage(char32_t character, char32_t before, const Language &language) {
    return inWord(character, before, frequency(character, language.letters),
                  isSign(character) ? .001 : Unusual);
}

// Hardly any other text is valid in it by chance: it may have any characters.
double inUnicode(char32_t character, char32_t before) {
    constexpr double OneOfThousands = .5 / 4000, CommonLetter = .002, OtherLetter = .0005, Sign = .002;
    constexpr double AmongAsciiLetters = .03; // "KoЯn"
    constexpr char32_t FirstEastAsian = 0x2e80, LastWestern = 0xff;
    if (character >= FirstEastAsian)
        return OneOfThousands;
    // Must come before inWord, which gives any change of script 1e-7. In "KoЯn" the "Я" gets .03 *
    // .0005 and the "n" .03. Two scripts beyond ASCII side by side still go to inWord.
    if (hasChangedScript(character, before) && (isAscii(character) || isAscii(before)))
        return isAscii(character) ? AmongAsciiLetters : AmongAsciiLetters * OtherLetter;
    return inWord(character, before, character <= LastWestern ? CommonLetter : OtherLetter,
                  isSign(character) || QChar::isMark(character) ? Sign : Unusual);
}

// Those beyond ASCII. They tell only once: the singer's name stands at every song.
struct Words {
    explicit Words(const QByteArrayList &texts) {
        constexpr qsizetype Enough = 2000;
        for (const QByteArray &text : texts) {
            qsizetype start = 0;
            // Runs one step past the end so that the last word is closed like the others. The
            // limit of '0' is as high as it can be: the four-byte characters of gb18030 contain
            // the bytes 0x30 to 0x39.
            for (qsizetype at = 0; at <= text.size() && whole.size() < Enough; ++at) {
                // No set has these bytes within its characters.
                if (at < text.size() && static_cast<uchar>(text[at]) >= '0')
                    continue;
                const auto word = text.mid(start, at - start);
                start = at + 1;
                // Drops words of pure ASCII, which read the same in the candidate sets, and the
                // empty ones between two separators.
                if (std::all_of(word.begin(), word.end(), [](char byte) { return (byte & 0x80) == 0; }))
                    continue;
                (at == text.size() && at == RoomInOldTags ? cut : whole).insert(word);
            }
        }
    }
    QSet<QByteArray> whole;
    // Only the last word of a text of exactly RoomInOldTags bytes gets here; a shorter or longer
    // text is taken to be complete.
    QSet<QByteArray> cut; // perhaps within their last character
};

// What is all in capitals is as likely as the same in small letters.
QList<uint> withoutCapitals(QList<uint> word) {
    // Without this, inItsCase would punish each accented capital in "PARÍS". One small letter is
    // enough to leave a word as it is, because then the capitals do tell something.
    if (std::ranges::none_of(word, [](char32_t letter) { return QChar::isLower(letter); }))
        for (uint &letter : word)
            if (const uint small = QChar::toLower(letter);
                isAscii(small) == isAscii(letter)) // not that of "İ"
                letter = small;
    return word;
}

// Reads the words in a set once and keeps them, as windows-1252 alone is weighed for nine
// languages. Calls to weigh may come in any order but for ties, which the earlier one wins.
class Judge {
public:
    Judge(const QByteArrayList &texts, const QByteArray &expected) : words_(texts), expected_(expected) {}

    [[nodiscard]] bool hasNothingToSay() const { return words_.whole.isEmpty() && words_.cut.isEmpty(); }

    // The likelihood of a character may depend on the one before it.
    void weigh(const QByteArray &set, double part, const auto &likelihood) {
        // Adds ln 15000, about 9.6, which makes up for a small part but not for one damaged
        // character at -20.7. The expected name must be spelled as in the tables here, or it has
        // no effect.
        constexpr double Expected = 15'000;
        double weight = std::log(set == expected_ ? part * Expected : part);
        for (const auto &word : readIn(set)) {
            char32_t before = 0;
            for (const char32_t character : word) {
                // HalfCharacter has to be tested first: it is no valid code point and would
                // otherwise count as damage.
                weight += std::log(character == HalfCharacter ? Half
                                   : isDamage(character)      ? Damaged
                                                              : likelihood(character, before));
                before = character;
            }
        }
        if (weight <= best_)
            return;
        best_ = weight;
        likeliest_ = set;
    }

    [[nodiscard]] const QByteArray &likeliest() const { return likeliest_; }

    // Whether all of it is, and more than half a character.
    [[nodiscard]] bool isUnicode() {
        const auto isWhole = [](char32_t character) {
            return !isAscii(character) && character != HalfCharacter;
        };
        // In a cut word, readIn has already replaced the broken end by HalfCharacter, so a tag
        // that ends within a character can still be Unicode.
        const auto &words = readIn("utf-8");
        return std::ranges::any_of(words,
                                   [&](const auto &word) { return std::ranges::any_of(word, isWhole); }) &&
               std::ranges::none_of(
                   words, [](const auto &word) { return word.contains(QChar::ReplacementCharacter); });
    }

private:
    static constexpr char32_t HalfCharacter = 0xffffffff;

    // The reference points into the hash and may become invalid once another set is read, so use
    // it up before the next call.
    [[nodiscard]] const QList<QList<uint>> &readIn(const QByteArray &set) {
        QList<QList<uint>> &words = read_[set];
        // Empty means not read yet, since likeliestCharacterSet returns early when there are no
        // words at all.
        if (!words.isEmpty())
            return words;
        for (const QByteArray &word : words_.whole)
            words.append(withoutCapitals(decodedText(word, set).toUcs4()));
        for (const QByteArray &word : words_.cut) {
            words.append(withoutCapitals(decodedText(word, set).toUcs4()));
            // Only a set in which the end doesn't decode gets the half character; in the others
            // the last bytes are weighed like any character.
            if (words.last().endsWith(QChar::ReplacementCharacter))
                words.last().last() = HalfCharacter;
        }
        return words;
    }

    const Words words_;
    const QByteArray expected_;
    QHash<QByteArray, QList<QList<uint>>> read_; // in each set
    double best_ = -std::numeric_limits<double>::infinity();
    QByteArray likeliest_;
};

} // namespace

QByteArray likeliestCharacterSet(const QByteArrayList &texts, const QByteArray &expected) {
    Judge judge(texts, expected);
    if (judge.hasNothingToSay())
        return "utf-8";
    // Only the ratio to the other parts matters, so it may exceed 1.
    constexpr double Unicode = 3;
    judge.weigh("utf-8", Unicode, inUnicode);
    if (!judge.isUnicode()) // single letters never look like it
        for (const Language &language : Languages)
            for (double part = language.part; const char *set : language.sets) {
                constexpr double OlderSet = .1;
                // Polish, for instance, is weighed with .002 in windows-1250 and then with .0002
                // in iso-8859-2; part starts anew with each language.
                if (set)
                    judge.weigh(set, part, [&](char32_t character, char32_t before) {
                        return inLanguage(character, before, language);
                    });
                part *= OlderSet;
            }
    // Weighed even when the words are valid UTF-8, as short ones may be both: the bytes C3 A9 are
    // "é" there and "茅" in gb18030.
    for (const EastAsianSet &set : EastAsianSets)
        judge.weigh(set.name, set.part, [&](char32_t character, char32_t before) {
            return inEastAsianText(character, before, set);
        });
    return judge.likeliest();
}
