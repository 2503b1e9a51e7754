#pragma once

#include "effect-settings/cloud/TAEffectItem.h"
#include "effect-settings/cloud/TAUserModel.h"
#include "platform/core/Deferred.h"
#include "platform/core/Notice.h"

class HttpRequest;

// Which effects were asked for. The answer, or the failure, brings it back.
struct EffectsQuery {
    QString identifier = {}; // the song's, which names its cached effect
    EffectSong song = {};
    int page = 1;

    [[nodiscard]] static EffectsQuery of(const MediaItem &song, int page);
    bool operator==(const EffectsQuery &) const = default;
};

struct EffectsPage {
    EffectsQuery query;
    QList<TAEffectItem> items; // with the query's song
    int pageCount = 0;
};

struct EffectForSong {
    EffectsQuery query;
    std::optional<TAEffectItem> item;
};

struct ThumbUpResult {
    static constexpr int Counted = 1;
    static constexpr int AlreadyLiked = 20001;

    QString effectId;
    int code = 0;
};

namespace Notices {
inline constexpr Notice<TAUserModel> TADidReceiveUserInfoNotification{u"TADidReceiveUserInfoNotification"};
inline constexpr Notice<> TADidFailToReceiveUserInfoNotification{u"TADidFailToReceiveUserInfoNotification"};
inline constexpr Notice<EffectsPage> TADidReceiveEffectsNotification{u"TADidReceiveEffectsNotification"};
inline constexpr Notice<EffectsQuery> TADidFailToReceiveEffectsNotification{
    u"TADidFailToReceiveEffectsNotification"};
inline constexpr Notice<EffectForSong> TADidReceiveEffectForNowPlayingSong{
    u"TADidReceiveEffectForNowPlayingSong"};
inline constexpr Notice<EffectsQuery> TADidFailToReceiveEffectForNowPlayingSong{
    u"TADidFailToReceiveEffectForNowPlayingSong"};
inline constexpr Notice<> TADidPostEffectNotification{u"TADidPostEffectNotification"};
inline constexpr Notice<> TADidFailToPostEffectNotification{u"TADidFailToPostEffectNotification"};
// These two come after a failure too; the second carries the reply's code, 0 without one.
inline constexpr Notice<ThumbUpResult> TADidReceiveThumbUpResultNotification{
    u"TADidReceiveThumbUpResultNotification"};
inline constexpr Notice<int> TADidReceiveBindEffectResultNotification{
    u"TADidReceiveBindEffectResultNotification"};
} // namespace Notices

// The client of the cloud-effect service. Each request ends in one of the notifications above, in a later
// turn, also when it can't be sent. Without a service nothing is asked and nothing told. Main thread.
class TAURLManager {
public:
    // Of the requests for the playing song only the newest reports.
    enum class Purpose { List, NowPlaying };

    ~TAURLManager() { cancelRequest(); }

    // By the song's online id when it has one, else by its names.
    void downloadEffectForSong(const EffectsQuery &query, int size, Purpose purpose);
    void downloadEffectForEffectId(const QString &effectId, const EffectsQuery &query);
    void cancelRequest(); // the one for the playing song

    // These do nothing while nobody is logged in.
    void fetchUserCloudEffectsInfo();
    void uploadEffect(const TAEffectItem &item);
    void thumbUpForEffectId(const QString &effectId);
    void bindForEffectId(const QString &effectId);

    [[nodiscard]] static QString currentUserToken(); // empty for nobody
    [[nodiscard]] static bool networkIsUsable();     // it leads there, and the only-Wi-Fi mode allows it

private:
    using Answered = std::function<void(const ReplyEntry &reply)>; // an empty one when none came

    static void send(const std::shared_ptr<HttpRequest> &request, const Owner &owner, Answered answered);
    void downloadList(const QUrl &url, const EffectsQuery &query);
    void sendAsUser(const QString &path, const QString &effectId, const QMap<QString, QString> &form,
                    Answered answered);

    std::shared_ptr<HttpRequest> nowPlayingRequest_;
    Lifetime nowPlaying_;
    Lifetime lifetime_;
};
