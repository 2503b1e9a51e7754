/*
 * Puts each command as a block on one serial queue and returns at once, so the engine gets them in
 * the order of the calls. Questions go straight to the engine on the caller's thread and may
 * overtake commands that still wait. The source number drawn in playWithUrl() links the two: it
 * travels with the opening, and positionOf() compares it with what the engine has.
 */
#include "playback/proxy/RaCompositeMusicPlayer.h"

#include "playback/player/PlayerNotices.h"

RaCompositeMusicPlayer::RaCompositeMusicPlayer(const EngineFactory &createEngine)
    : queue_(RaMultiTaskQueue::createCustomQueueWithType(MultiTaskQueueType::Serial,
                                                         QStringLiteral("com.orvan.playerDispatchQueue"))),
      proxy_(std::make_unique<RaMediaPlayerProxy>(createEngine)) {}

RaCompositeMusicPlayer::~RaCompositeMusicPlayer() {
    // The queue is serial, so this empty block is through only after all blocks before it. They
    // hold this and use proxy_, which must not go away under them.
    queue_.addSynOperaionBlock([] {});
}

quint32 RaCompositeMusicPlayer::playWithUrl(const QString &address) {
    // Drawn here and not in the block, so the caller has the number before the engine has opened
    // anything. The first one is 1.
    const quint32 source = ++sources_;
    queue_.addAsynOperationBlock([this, address, source] { proxy_->playWithUrl(address, source); });
    return source;
}

void RaCompositeMusicPlayer::start() {
    queue_.addAsynOperationBlock([this] { proxy_->start(); });
}

void RaCompositeMusicPlayer::pause() {
    queue_.addAsynOperationBlock([this] { proxy_->pause(); });
}

void RaCompositeMusicPlayer::resume() {
    queue_.addAsynOperationBlock([this] { proxy_->resume(); });
}

void RaCompositeMusicPlayer::stop() {
    queue_.addAsynOperationBlock([this] { proxy_->stop(); });
}

void RaCompositeMusicPlayer::setPosition(Milliseconds position) {
    queue_.addAsynOperationBlock([this, position] {
        proxy_->setPosition(position);
        Notices::PlayPositionJumped.postOnMain(); // not before: its observers ask for the position
    });
}

void RaCompositeMusicPlayer::setPlayRange(Milliseconds start, Milliseconds end) {
    queue_.addAsynOperationBlock([this, start, end] { proxy_->setPlayRange(start, end); });
}

void RaCompositeMusicPlayer::setBalanceChannel(float balance) {
    queue_.addAsynOperationBlock([this, balance] { engine().SetBalanceChannel(balance); });
}

void RaCompositeMusicPlayer::SetCacheFilePath(const QString &path) {
    queue_.addAsynOperationBlock([this, path] { engine().SetCacheFilePath(path.toStdString()); });
}

void RaCompositeMusicPlayer::SetActiveNetWorkType(int type) {
    queue_.addAsynOperationBlock([this, type] { engine().SetActiveNetWorkType(type); });
}

std::optional<Milliseconds> RaCompositeMusicPlayer::positionOf(quint32 source) const {
    // Right after playWithUrl() the engine may still have the former source. Its position would be
    // taken for the new song's.
    if (engine().SourceNumber() != source)
        return std::nullopt;
    const Milliseconds position(engine().GetPosition()); // before the status: closing sets it to 0
    // A close between the two readings is noticed here and the position is thrown away. In the
    // other order a 0 could pass for a real position.
    return engine().GetPlayStatus() == RaPlayStatus::Closed ? std::nullopt : std::optional(position);
}

int RaCompositeMusicPlayer::BufferedPercent() const {
    // Stays 0 if the engine writes nothing into it.
    int percent = 0;
    engine().BufferedPercent(percent);
    return percent;
}
