#pragma once

#include <QImage>
#include <functional>

// What song records ask of parts that the library doesn't know. Set once, when the application starts.
struct RecordServices {
    // The quality type that the settings and the network ask for when listening.
    std::function<int()> getAuditionType = [] { return 4; };
    // The artwork of an item of the device's media library.
    std::function<QImage(qint64 persistentId)> deviceArtwork = [](qint64) { return QImage(); };
};

[[nodiscard]] RecordServices &recordServices();
