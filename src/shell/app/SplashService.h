#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "online/models/SplashItemModel.h"
#include "platform/core/Deferred.h"

#include <QHash>

class HttpRequest;
struct SplashAnswer;

// The splashes on the disk: the service's list, and the files of those whose days are not over.
namespace SplashCache {

[[nodiscard]] QString folder();
[[nodiscard]] QList<SplashItemModel> items();
[[nodiscard]] QString existingFileOf(const QString &address); // null when it isn't there

// An item's days are ranges such as "20150201-20150203;20150214".
[[nodiscard]] bool isCurrent(const SplashItemModel &item);
[[nodiscard]] bool isStillAhead(const SplashItemModel &item); // now or later
[[nodiscard]] QString getScreenSuitablePicUrl(const SplashItemModel &item);
[[nodiscard]] std::optional<SplashItemModel> currentSplashItem(); // the first of today that has its picture

} // namespace SplashCache

// Fills the cache from the online service. Main thread.
class SplashService : public RaBaseSingleton<SplashService> {
public:
    ~SplashService() override;

    void requestSplash();
    void getOneSplashItemToDownload(); // the first file that today's items lack
    [[nodiscard]] bool isDownloading() const { return !splashDownloaders_.isEmpty(); }

private:
    friend RaBaseSingleton;
    SplashService();

    void didGetSplashData(const SplashAnswer &answer);
    bool downloadIfMissing(const QString &address, bool (*isGood)(const QString &path));
    void cancelDownloads();

    QHash<QString, std::shared_ptr<HttpRequest>> splashDownloaders_; // by their files
    Observation answer_;
    Lifetime lifetime_;
};
