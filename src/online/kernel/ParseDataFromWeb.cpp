/*
 * Turns the music circle's replies into posters, songs and weekly lists. Each reader of a whole
 * reply first wants the code 1; those that return lists then ask areAllBlank() whether the entries
 * hold anything usable, and give nullopt if not. What passes is converted entry by entry, with
 * songOf() shared by the plain and the weekly lists. No state is kept between calls.
 */
#include "online/kernel/ParseDataFromWeb.h"

#include "online/BlankEntries.h"
#include "platform/core/Values.h"

#include <QJsonDocument>

namespace {

// This service's numbers are numbers: a text of digits counts as absent.
QVariant number(const ReplyEntry &entry, const char *key) {
    const QVariant value = entry.value(key);
    return value.typeId() == QMetaType::QString ? QVariant() : value;
}

// The title is read with name() and the picture with webAddress(), unlike the id, which is taken
// as text. A "starting" sent as the text "1" counts as absent.
MusicCircleRecommendSingleSong songOf(const ReplyEntry &entry) {
    return {entry.text("msg_id"), entry.name("title"), Values::boolean(number(entry, "starting")),
            entry.webAddress("pic")};
}

QList<MusicCircleRecommendSingleSong> dataForSongs(const QList<ReplyEntry> &entries) {
    QList<MusicCircleRecommendSingleSong> songs;
    for (const ReplyEntry &entry : entries)
        songs.append(songOf(entry));
    return songs;
}

// Groups songs by year and week even when those of one week aren't adjacent: weeks 12, 11, 12 give
// two lists, the first with songs one and three.
QList<MusicCircleRecommendSongList> dataForAlbums(const QList<ReplyEntry> &entries) {
    QList<MusicCircleRecommendSongList> weeks;
    // Holds positions in weeks rather than pointers, which an append could leave dangling.
    QMap<std::pair<int, int>, qsizetype> places;
    for (const ReplyEntry &entry : entries) {
        const std::pair date(entry.integer("year"), entry.integer("week"));
        if (!places.contains(date)) {
            // The size before the append is the position that the new week is about to take.
            places.insert(date, weeks.size());
            weeks.append({date.first, date.second});
        }
        weeks[places[date]].singSongs.append(songOf(entry));
    }
    return weeks;
}

QList<ReplyEntry> contentOf(const QVariant &reply) {
    return ReplyEntry(reply.toMap()).entries("data");
}

// The predicate is true as soon as one of the keys has a text. The keys are captured by value,
// since the predicate outlives this call.
auto hasAnyOf(auto... keys) {
    return [=](const ReplyEntry &entry) { return !(entry.text(keys).isEmpty() && ...); };
}

bool areNameless(const QList<ReplyEntry> &songs) {
    return areAllBlank(songs, hasAnyOf("title", "msg_id"));
}

} // namespace

QString MusicCirclePoster::description() const {
    // One arg() call fills all three places in a single pass, so a "%2" inside an address isn't
    // taken for a place.
    return QStringLiteral("PosterType:%1\nPictureUrl:%2\nDescriptonInformation:%3\n")
        .arg(QString::number(posterType), pictureUrlString, descriptionString);
}

QString MusicCircleRecommendSingleSong::description() const {
    return QStringLiteral("MessageID:%1\nTitle:%2\nFirstPublic:%3\nPictureUrl:%4\n")
        .arg(messageID, title, QString::number(isFirstPublic), pictureUrlString);
}

QString MusicCircleRecommendSongList::description() const {
    QString songs;
    for (const auto &song : singSongs)
        songs += song.description();
    // The songs go in last, so that percent signs in their addresses and titles meet no further
    // arg().
    return QStringLiteral("Year:%1\nWeek:%2\nsingleSongs:%3\n").arg(year).arg(week).arg(songs);
}

bool ParseDataFromWeb::resultForDataFromWeb(const QVariant &reply) {
    return Values::integer(number(reply.toMap(), "code")) == 1;
}

std::optional<QList<MusicCirclePoster>> ParseDataFromWeb::dataForPoster(const QVariant &reply) {
    if (!resultForDataFromWeb(reply) || areAllBlank(contentOf(reply), hasAnyOf("pic", "url", "msg_id")))
        return std::nullopt;
    QList<MusicCirclePoster> posters;
    for (const ReplyEntry &entry : contentOf(reply)) {
        // Read through number(), so a type sent as the text "3" doesn't make a web page of the
        // poster.
        const int type = ReplyEntry::integerOf(number(entry, "type"));
        posters.append({type, entry.webAddress("pic"),
                        type == MusicCirclePoster::WebPage ? entry.webAddress("url") : entry.text("msg_id")});
    }
    return posters;
}

std::optional<QList<MusicCircleRecommendSingleSong>>
ParseDataFromWeb::dataForNewSongs(const QVariant &reply) {
    if (!resultForDataFromWeb(reply) || areNameless(contentOf(reply)))
        return std::nullopt;
    return dataForSongs(contentOf(reply));
}

std::optional<ParseDataFromWeb::MoreNewSongs> ParseDataFromWeb::dataForMoreNewSongs(const QVariant &reply) {
    const ReplyEntry whole = reply.toMap();
    // Both lists are judged together: the reply is still good when one of them is blank and the
    // other is not.
    if (!resultForDataFromWeb(reply) || areNameless(whole.entries("singles") + contentOf(reply)))
        return std::nullopt;
    return {{dataForSongs(whole.entries("singles")), dataForAlbums(contentOf(reply)),
             whole.optionalInteger("pages")}};
}

// After false the record is untouched. Posts beyond the first are ignored.
bool ParseDataFromWeb::dataForOnePost(const QVariant &reply, RaModel &post) {
    const QList<ReplyEntry> posts = contentOf(reply);
    if (!resultForDataFromWeb(reply) || posts.isEmpty())
        return false;
    post.updateWithDictionary(posts.first().values());
    return true;
}

QStringList ParseDataFromWeb::idsForInputParameters(const RaApiAnswer &answer) {
    // The input holds the ids as the text of a JSON array, such as ["12","34"]. Text that is no
    // JSON gives an empty list.
    return QJsonDocument::fromJson(answer.kernel.input.value("msg_ids").toByteArray())
        .toVariant()
        .toStringList();
}

QVariantMap ParseDataFromWeb::constructOneFavoriteMessage(const QString &messageId,
                                                          const QString &timestamp) {
    // The test is for null, so an empty text passes. The id is stored as a number, the timestamp
    // stays a text.
    if (messageId.isNull() || timestamp.isNull())
        return {};
    return {{"msg_id", Values::integer(messageId)}, {"timestamp", timestamp}};
}
