#pragma once

#include "platform/core/Notice.h"

// What the window system tells of the application's life, posted on the main thread.
namespace Notices {
inline constexpr Notice<> DidFinishLaunching{u"UIApplicationDidFinishLaunchingNotification"};
inline constexpr Notice<> DidBecomeActive{u"UIApplicationDidBecomeActiveNotification"};
inline constexpr Notice<> WillResignActive{u"UIApplicationWillResignActiveNotification"};
inline constexpr Notice<> DidEnterBackground{u"UIApplicationDidEnterBackgroundNotification"};
inline constexpr Notice<> WillEnterForeground{u"UIApplicationWillEnterForegroundNotification"};
inline constexpr Notice<> WillTerminate{u"UIApplicationWillTerminateNotification"};
inline constexpr Notice<> DidReceiveMemoryWarning{u"UIApplicationDidReceiveMemoryWarningNotification"};
} // namespace Notices
