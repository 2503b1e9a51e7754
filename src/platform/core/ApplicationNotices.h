#pragma once

#include <QString>

// What the window system tells of the application's life, posted on the main thread.
namespace ApplicationNotices {
inline const QString didFinishLaunching = QStringLiteral("UIApplicationDidFinishLaunchingNotification");
inline const QString didBecomeActive = QStringLiteral("UIApplicationDidBecomeActiveNotification");
inline const QString willResignActive = QStringLiteral("UIApplicationWillResignActiveNotification");
inline const QString didEnterBackground = QStringLiteral("UIApplicationDidEnterBackgroundNotification");
inline const QString willEnterForeground = QStringLiteral("UIApplicationWillEnterForegroundNotification");
inline const QString willTerminate = QStringLiteral("UIApplicationWillTerminateNotification");
inline const QString didReceiveMemoryWarning =
    QStringLiteral("UIApplicationDidReceiveMemoryWarningNotification");
} // namespace ApplicationNotices
