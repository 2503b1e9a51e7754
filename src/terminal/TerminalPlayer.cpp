#include "terminal/TerminalPlayer.h"

#include "foundation/text/Dates.h"
#include "foundation/text/Text.h"
#include "platform/core/NotificationCenter.h"
#include "platform/core/RunLoop.h"
#include "terminal/FailureReason.h"
#include "terminal/StopSignals.h"

#include <QCoreApplication>
#include <QFileInfo>

using enum PlaybackStatus;
using namespace std::chrono_literals;

namespace {

MediaItemPtr songOfFile(const QString &path, int id) {
    const auto item = std::make_shared<MediaItem>();
    item->setItemWithId(id, LocationType::AbsolutePath, fileNameWithNoExtension(path), {}, {});
    item->setFilePath(QFileInfo(path).absoluteFilePath());
    return item;
}

} // namespace

TerminalPlayer::TerminalPlayer() {
    auto &center = NotificationCenter::defaultCenter();
    observations_.push_back(center.observe(QStringLiteral("PlayItemChanged"), [this](
                                                                                  const auto &notification) {
        itemChanged(notification.userInfo.value(QStringLiteral("MediaItem")).template value<MediaItemPtr>());
    }));
    observations_.push_back(
        center.observe(QStringLiteral("PlayStatusChanged"), [this](const auto &) { statusChanged(); }));
    observations_.push_back(center.observe(QStringLiteral("PlayItemFailed"),
                                           [this](const auto &notification) { itemFailed(notification); }));
}

int TerminalPlayer::playFiles(const QStringList &paths) {
    QList<MediaItemPtr> items;
    constexpr int firstOutsideLibrary = -2; // ids that no song of the library has
    for (const QString &path : paths)
        items.append(songOfFile(path, firstOutsideLibrary - int(items.size())));
    player_.setPlayerList(nullptr, items);
    player_.setRepeatMode(RepeatMode::Once);
    player_.playMediaItem(items.first());
    return run();
}

int TerminalPlayer::run() {
    const StopSignals stopSignals([this] { stop(); });
    clock_ = RunLoop::every(250ms, [this] { showSong(); });
    QCoreApplication::exec();
    clock_.cancel();
    player_.stop();
    RunLoop::settle(2s);
    line_.leave();
    return hasPlayed_ ? 0 : 1;
}

void TerminalPlayer::itemChanged(const MediaItemPtr &item) {
    line_.leave();
    shown_ = item;
}

void TerminalPlayer::itemFailed(const Notification &notification) {
    const auto item = notification.userInfo.value(QStringLiteral("MediaItem")).value<MediaItemPtr>();
    const auto error = RaResult(notification.userInfo.value(QStringLiteral("Error")).toInt());
    const QUrl url = item->absoluteUrl();
    const QString address = url.isLocalFile() ? url.toLocalFile() : url.toDisplayString(QUrl::RemoveQuery);
    line_.message(QStringLiteral("%1: %2").arg(address, failureReason(error, address)));
    ++failuresInARow_;
}

void TerminalPlayer::statusChanged() {
    switch (player_.playbackStatus()) {
    case Playing:
        hasPlayed_ = true;
        failuresInARow_ = 0;
        break;
    case Failed:
    case Idle:
        if (failuresInARow_ > 0 && player_.currentMediaItem())
            goOnAfterFailure();
        break;
    default:
        break;
    }
    showSong();
}

void TerminalPlayer::goOnAfterFailure() {
    if (failuresInARow_ < player_.playCollection().itemCount())
        player_.playNextByForce(false);
    else
        stop();
}

void TerminalPlayer::showSong() {
    const PlaybackStatus status = player_.playbackStatus();
    if (status == Idle && !player_.currentMediaItem()) {
        stop();
        return;
    }
    if (!shown_ || (status != Playing && status != Paused))
        return;
    const QString name = connectString(shown_->title(), shown_->artist());
    if (!line_.isLive()) {
        line_.show(name);
        return;
    }
    line_.show(QStringLiteral("%1 %2 / %3  %4")
                   .arg(QChar(status == Playing ? u'▶' : u'⏸'))
                   .arg(FormatOutputTime::formatDisplayString(player_.currentTime()),
                        FormatOutputTime::formatDisplayString(player_.duration()), name));
}

void TerminalPlayer::stop() {
    QCoreApplication::quit();
}
