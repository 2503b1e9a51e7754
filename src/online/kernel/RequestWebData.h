#pragma once

#include "online/kernel/RaApiKernel.h"
#include "platform/core/Notice.h"

#include <QUrl>

// Asks for the online home's recommendations and for the music circle's messages. Each answer comes under the
// notice that the caller names, to be read with ParseDataFromWeb; a request that can't be sent has been
// answered when the call returns. Main thread.
namespace RequestWebData {

using MessageName = Notice<RaApiAnswer>;

void requestRecommendPosterWithMessageName(MessageName name);
void requestRecommendFirstPublicWithMessageName(MessageName name);
void requestRecommendMoreNewSongsWithMessageName(MessageName name);
void requestRecommendMoreNewSongsWithMessageName(MessageName name, int page);

// Without an id nothing happens.
void requestMusicCirclePost(const QString &messageId, MessageName name);
void requestFavoriteOneMessage(const QString &messageId, MessageName name);
void requestCancelOneFavoriteMessage(const QString &messageId, MessageName name);
void requestAllFavoriteMessages(MessageName name);

} // namespace RequestWebData

// Empty where the service isn't set.
namespace UrlForRemoteData {

[[nodiscard]] QUrl urlForRecommendPoster();
[[nodiscard]] QUrl urlForRecommendFirstPublic();
[[nodiscard]] QUrl urlForRecommendMoreNewSongs();
[[nodiscard]] QUrl urlForRecommendMoreNewSongs_New(int page);
[[nodiscard]] QUrl urlForTimeLinePost();
[[nodiscard]] QUrl urlForFavoriteMessage();
[[nodiscard]] QUrl urlForCancelFavoriteMessage();
[[nodiscard]] QUrl urlForAllFavoriteMessages();

} // namespace UrlForRemoteData
