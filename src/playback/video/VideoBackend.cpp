/*
 * Answers each load, on the main thread, that the asset can't be played.
 */
#include "playback/video/VideoBackend.h"

#include "platform/core/RunLoop.h"

void NoVideoBackend::load(const QUrl &, std::function<void(const Asset &)> loaded) {
    RunLoop::onMain({Unowned, [loaded = std::move(loaded)] { loaded({.playable = false}); }});
}
