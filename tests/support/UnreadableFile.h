#pragma once

#include "platform/core/ManualClock.h"
#include "platform/core/WholeFile.h"

#include <QFile>
#include <cstdio>
#include <future>
#include <gtest/gtest.h>
#include <unistd.h>

// While it lives, the file refuses each reading, as on a disk that doesn't answer. It loses nothing.
class UnreadableFile {
public:
    explicit UnreadableFile(const QString &path) : path_(QFile::encodeName(path)), kept_(path_ + ".kept") {
        const QByteArray refusing = path_ + ".refusing"; // the first page of any program's memory
        EXPECT_TRUE(link(path_, kept_) == 0 && symlink("/proc/self/mem", refusing) == 0 &&
                    std::rename(refusing, path_) == 0);
    }
    ~UnreadableFile() { std::rename(kept_, path_); }
    UnreadableFile(const UnreadableFile &) = delete;
    UnreadableFile &operator=(const UnreadableFile &) = delete;

    // Has somebody wait for it until he gives up.
    void wearOut() const {
        ManualClock clock;
        const auto reading =
            std::async(std::launch::async, [this] { return readWhole(QFile::decodeName(path_)); });
        while (reading.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
            clock.advance(std::chrono::seconds(1));
    }

private:
    const QByteArray path_;
    const QByteArray kept_;
};
