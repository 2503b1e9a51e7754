#pragma once

#include <QImage>

// An unfilled bitmap of four bytes a pixel that will be gone again soon. The system maps a large one in huge
// pages: thousands of small ones would take longer than what is painted on them.
QImage largeBitmap(QSize size, QImage::Format format);
