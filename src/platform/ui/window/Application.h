#pragma once

#include "platform/ui/Types.h"

#include <QRectF>
#include <QSize>
#include <QUrl>

// The screen that the program has for itself: its window.
namespace Screen {
QRectF bounds();
double scale();        // pixels a point
QSize pixels();        // upright
QSize displayPixels(); // of the whole display, which the window may come to fill
} // namespace Screen

namespace Application {

Orientation orientation();
bool isActive();               // its window can be seen
bool openUrl(const QUrl &url); // in the program that the desktop has for it
bool canOpenUrl(const QUrl &url);

enum class StatusBarStyle { Dark = 0, Light = 1 };
void setStatusBarStyle(StatusBarStyle style);
void setStatusBarHidden(bool hidden, bool animated);

} // namespace Application
