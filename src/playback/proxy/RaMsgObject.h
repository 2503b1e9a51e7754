#pragma once

#include "engine/control/IRaMediaPlayer.h"
#include "platform/core/Notice.h"

// An event of the engine as the application sees it.
struct RaMsgObject {
    RaPlayerEventCode iMsg;
    qint64 iError0 = 0; // the engine's first value
    qint64 iError = 0;  // and its second one
    // The start that it is about, as RaCompositeMusicPlayer::playWithUrl has numbered it.
    quint32 source = 0;
};

namespace Notices {
inline constexpr Notice<RaMsgObject> PlayerNotifdEdaru{u"PlayerNotifdEdaru"};
} // namespace Notices
