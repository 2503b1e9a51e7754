/*
 * Carries out what the program is asked to open: web-style addresses with a registered scheme, and
 * files. open() parts the two; openURL() sorts an address by the name its scheme is registered
 * under, and the program's own addresses lead to a post, a user or a song. Linked songs and opened
 * files are answered later, so their state lives in singletons, where a new request takes the
 * place of the one before. In both cases the present music plays on until there is something to
 * replace it.
 */
#include "shell/app/RaResponser.h"

#include "foundation/application/RaUtil.h"
#include "foundation/files/Directories.h"
#include "foundation/text/Format.h"
#include "library/lists/ListManager.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/core/Home.h"
#include "platform/core/Singleton.h"
#include "platform/net/WebAddress.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "playback/queue/SongsOfFiles.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/SharedScreens.h"
#include "ui-kit/alerts/RaToast.h"

#include <QFileInfo>

namespace {

enum class ResponseType { ShareCallback = 1, RequestFromQQ = 2, Own = 3, MusicCard = 5, Unknown = 99 };

// Takes the registered name, not the scheme itself. Within a name, a marker anywhere in the
// address decides between the two kinds.
ResponseType responseTypeOf(const QString &name, const QString &address) {
    using enum ResponseType;
    if (name == u"orvan")
        return address.contains(u"share_musiccard") ? MusicCard : Own;
    if (QStringList{"qqapi", "qqapipro", "tencentapi", "tencentapipro"}.contains(name))
        return address.contains(u"request_from_qq") ? RequestFromQQ : ShareCallback;
    return QStringList{"sinaweibo", "weixin", "tencentweibo"}.contains(name) ? ShareCallback : Unknown;
}

// The digit test refuses signs and spaces but lets an empty text through; that, like a number too
// large for 64 bits, then converts to 0 and fails the second test.
bool isPositiveId(const QString &text) {
    return std::ranges::all_of(
               text, [](QChar c) { return c >= u'0' && c <= u'9'; }) &&
           text.toLongLong() > 0;
}

void say(const char *text) {
    RaToast::showWithText(Bundle::text(QString::fromLatin1(text)));
}

// The answer for the address that came last.
struct LinkedSong {
    Observation answer;
};

// What plays goes on until the service has named the song, and for good when it can't be played.
void playLinkedSong(int id) {
    if (!ServiceAddress::isSet(Service::Songs))
        return say("no service set up");
    auto &awaited = Singleton<LinkedSong>::get().answer;
    // Observed before the request is sent, so that even an immediate answer is heard. Assigning to
    // the shared observation also gives up waiting for an earlier link.
    awaited = Notices::OMMessage_GetUrlListBySongId.observe([&awaited, id](const UrlListAnswer &answer) {
        if (answer.onlineSongId != id || answer.isFromCache)
            return;
        awaited.end();
        // Posted whether or not the song can be played, to match the AuditionIsBuffering below;
        // otherwise the buffering tip would have no end.
        Notices::AuditionBufferCompleted.post();
        const auto song = answer.song ? std::make_shared<MediaItem>(*answer.song, true) : nullptr;
        if (song && isWebAddress(song->url()))
            AuMusicPlayer::sharedMusicPlayer().playMediaItemWithoutPlayingList(song);
        else
            say("Can't play the linked song");
    });
    Notices::AuditionIsBuffering.post();
    playbackServices().requestDownloadUrl(id);
}

void webRequest(const QString &host, const QMap<QString, QString> &parameters) {
    const QString target = parameters.value(QStringLiteral("target"));
    const QString id = parameters.value(QStringLiteral("id"));
    if (!isPositiveId(id))
        return;
    if (host == u"open" && target == u"post")
        RaResponser::openPost(id);
    else if (host == u"open" && target == u"user")
        ControllerUtility::popUserHomeController(nullptr, id, {});
    else if (host == u"play" && target == u"song" && id.toInt() > 0)
        playLinkedSong(id.toInt());
}

// The file's songs as the library knows them, with all that the user has made of them there.
QList<MediaItemPtr> songsOfLibrary(const QString &path) {
    // Both paths are resolved, so a file reached through a link is still recognised, and the slash
    // keeps a folder Music2 from passing for Music. The part after it is then set behind the
    // unresolved documents path: if /home/me/Music links to /data/music, /data/music/a/b.mp3 is
    // looked up as /home/me/Music/a/b.mp3. A file that doesn't exist resolves to an empty path and
    // gives no songs.
    const QString music = QFileInfo(Home::documents()).canonicalFilePath() + u'/';
    const QString file = QFileInfo(path).canonicalFilePath();
    if (!file.startsWith(music))
        return {};
    const QString stored = Home::documents() + u'/' + file.mid(music.size());
    return ListManager::sharedListManager().songsOfFile(filePathRelateToApplicationHome(stored));
}

// The files that were opened last. What plays goes on until there is a song among them.
struct OpenedFiles {
    Lifetime reading;
    QList<MediaItemPtr> songs;
    QList<SongsOfFiles::Refused> refused;
};

// The list must not be empty, since the first file lends its name to the message.
void tellOfRefused(const QList<SongsOfFiles::Refused> &files) {
    const QString name = QFileInfo(files.first().path).fileName();
    RaToast::showWithText(
        files.size() == 1
            ? QStringLiteral("%1《%2》：%3")
                  .arg(Bundle::text("Can't play"), name, files.first().reason.inInterfaceLanguage())
            : stringWithFormat(Bundle::text("Can't play files"), {name, QString::number(files.size())}));
}

// Called for each batch of songs as the files are read. The first batch with songs starts playing;
// later ones only lengthen the list.
void take(OpenedFiles &opened, const SongsOfFiles &found) {
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    // Both must be worked out before the new songs are added, as the player still holds the list
    // without them. If a and b were handed over and the user has since chosen another list, a
    // later c is gathered but leaves the player alone.
    const bool isFirst = opened.songs.isEmpty();
    const bool isWanted =
        isFirst || player.playCollection().items() == opened.songs; // else another list is on
    opened.songs += found.songs;
    opened.refused += found.refused;
    if (!found.songs.isEmpty() && isWanted) {
        // The next start finds a song of the library there, and not beside the list played before.
        if (std::ranges::any_of(found.songs, [](const auto &song) { return song->songId() > 0; }))
            LastPlaybackLocation::sharedLastPlaybackLocation().setList({ListKind::AllSong, 0, 0, 0});
        player.setPlayerList(nullptr, opened.songs);
        if (isFirst)
            player.playMediaItem(opened.songs.first());
    }
    // Held back until the last batch, so that all refused files share one message.
    if (found.isLast && !opened.refused.isEmpty())
        tellOfRefused(opened.refused);
}

void playFiles(const QStringList &paths) {
    auto &opened = Singleton<OpenedFiles>::get();
    // Replaces the Lifetime too, which cuts off a reading still under way for files opened
    // earlier.
    opened = {};
    readSongsOfFiles(paths, songsOfLibrary,
                     {opened.reading, [&opened](const SongsOfFiles &found) { take(opened, found); }});
}

} // namespace

// Addresses are carried out one by one as they are met, while the files are gathered so that they
// form one list.
void RaResponser::open(const QList<QUrl> &addresses) {
    QStringList files;
    for (const auto &address : addresses)
        if (address.isLocalFile())
            files.append(address.toLocalFile());
        else
            openURL(address);
    if (!files.isEmpty())
        playFiles(files);
}

// True comes only from a music card or from the screen that takes the share callback; the
// program's own addresses are carried out and still give false.
bool RaResponser::openURL(const QUrl &url) {
    switch (responseTypeOf(getURLNameWithScheme(url.scheme()), url.toString())) {
    case ResponseType::MusicCard:
        return true;
    case ResponseType::ShareCallback:
        return sharedScreens().shareCallback(url);
    case ResponseType::Own:
        webRequest(url.host(), RaUtil::dictionaryWithMessage(url.query(), u'&', u'='));
        break;
    case ResponseType::RequestFromQQ:
    case ResponseType::Unknown:
        break;
    }
    return false;
}

// Gives a null string if no registered type lists the scheme. CommandLine::read() relies on that
// to tell an address from the name of a file.
QString RaResponser::getURLNameWithScheme(const QString &scheme) {
    for (const QVariant &entry : Bundle::information().value(QStringLiteral("CFBundleURLTypes")).toList())
        if (const QVariantMap type = entry.toMap();
            type.value(QStringLiteral("CFBundleURLSchemes")).toStringList().contains(scheme))
            return type.value(QStringLiteral("CFBundleURLName")).toString();
    return {};
}

// Checks the id itself, since it can also be called without passing through webRequest().
void RaResponser::openPost(const QString &postId) {
    if (isPositiveId(postId))
        ControllerUtility::popDetailPage(nullptr, postId, {});
}
