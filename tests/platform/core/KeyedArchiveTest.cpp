/*
 * Archives plain values and registered records, reads them back and checks that nulls, nesting and
 * the concrete type behind a base pointer survive. A record becomes a map through archiveFields
 * and is rebuilt by fromArchive; the flag Archived registers both types. Whatever can't be
 * archived or read must show as empty bytes or an invalid value.
 */
#include "platform/core/KeyedArchive.h"
#include "platform/core/PropertyList.h"

#include <gmock/gmock.h>

namespace {

struct Song {
    virtual ~Song() = default;
    QString title;
    std::shared_ptr<Song> next;

    QVariantMap archiveFields() const { return {{"title", title}, {"$next", QVariant::fromValue(next)}}; }
    static std::shared_ptr<Song> fromArchive(const QVariantMap &fields) {
        // Null means that the record refuses these fields. One such record makes the whole list
        // around it unreadable, as the last check of the second test shows.
        if (fields["title"].toString() == u"bad")
            return nullptr;
        auto song = std::make_shared<Song>();
        song->title = fields["title"].toString();
        song->next = fields["$next"].value<std::shared_ptr<Song>>();
        return song;
    }
};
struct OnlineSong : Song {
    // The title goes under a key that Song doesn't read, so a record rebuilt as a plain Song would
    // come back without its title.
    QVariantMap archiveFields() const { return {{"online", title}}; }
    static std::shared_ptr<OnlineSong> fromArchive(const QVariantMap &fields) {
        auto song = std::make_shared<OnlineSong>();
        song->title = fields["online"].toString();
        return song;
    }
};
struct Stranger {};

const bool Archived =
    KeyedArchive::addRecord<Song>("Song") && KeyedArchive::addRecord<OnlineSong, Song>("OnlineSong");

std::shared_ptr<Song> song(const QString &title, const std::shared_ptr<Song> &next = nullptr) {
    auto made = std::make_shared<Song>();
    made->title = title;
    made->next = next;
    return made;
}

TEST(KeyedArchive, BringsBackValuesNullsAndRecords) {
    ASSERT_TRUE(Archived);
    auto online = std::make_shared<OnlineSong>();
    online->title = "c";
    // The key "$null" is ordinary data here and must come back unchanged.
    const QVariantList list{QVariant(), 5LL, "", QVariantMap{{"$null", "mine"}, {"gone", QVariant()}},
                            QVariant::fromValue(song("a", song("b", online)))};
    const auto back = KeyedArchive::fromBytes(KeyedArchive::toBytes(list)).toList();
    ASSERT_EQ(back.size(), 5);
    EXPECT_FALSE(back[0].isValid());
    EXPECT_EQ(back.mid(1, 3), list.mid(1, 3));
    EXPECT_TRUE(back[3].toMap().contains("gone"));

    const auto first = back[4].value<std::shared_ptr<Song>>();
    ASSERT_TRUE(first && first->next && first->next->next);
    EXPECT_EQ(first->next->title, "b");
    EXPECT_EQ(first->next->next->title, "c");
    EXPECT_TRUE(std::dynamic_pointer_cast<OnlineSong>(first->next->next));
}

TEST(KeyedArchive, HoldsNothingButWhatItsTableKnows) {
    EXPECT_TRUE(KeyedArchive::toBytes(QVariant::fromValue(std::make_shared<Stranger>())).isEmpty());
    const auto self = song("a");
    self->next = self;
    EXPECT_TRUE(KeyedArchive::toBytes(QVariant::fromValue(self)).isEmpty());
    // Breaks the cycle, or the song would own itself and never be freed.
    self->next = nullptr;

    auto bytes = KeyedArchive::toBytes(QVariant::fromValue(song("good")));
    EXPECT_TRUE(KeyedArchive::fromBytes(bytes).isValid());
    // Both names have four letters, so the lengths in the file still hold and just the record's
    // name is unknown.
    EXPECT_FALSE(KeyedArchive::fromBytes(QByteArray(bytes).replace("Song", "Sing")).isValid());
    EXPECT_FALSE(KeyedArchive::fromBytes(PropertyList::toBytes(QVariantMap{{"a", 1}})).isValid());
    EXPECT_FALSE(
        KeyedArchive::fromBytes(KeyedArchive::toBytes(QVariantList{QVariant::fromValue(song("bad"))}))
            .isValid());
}

} // namespace
