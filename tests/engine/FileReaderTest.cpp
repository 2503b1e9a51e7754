/*
 * Tests the file reader against a temporary file, both with reads that return at once and with
 * reads that finish through the scheduler. The observer keeps each result and stops the loop, so
 * Start() returns after one completed read.
 */
#include "engine/readers/CRaFileReader.h"
#include "support/TemporaryFile.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <numeric>
#include <vector>

namespace {

struct Observer final : IRaDataReaderObserver {
    void ReadComplete(std::int64_t result, std::span<std::uint8_t> destination) override {
        results.push_back(result);
        // Needs a destination of at least one byte.
        firstByte = destination[0];
        CRaActiveScheduler::Current()->Stop();
    }
    std::vector<std::int64_t> results;
    int firstByte = -1;
};

} // namespace

TEST(FileReader, readsWhateverIsThere) {
    std::vector<std::uint8_t> bytes(200'000);
    // The values wrap, so the byte at offset n is n % 256.
    std::iota(bytes.begin(), bytes.end(), std::uint8_t{0});
    const TemporaryFile file("bytes", bytes);
    const auto reader = makeRef<CRaFileReader>();
    ASSERT_EQ(reader->Open(file.path()), RaKErrNone);
    EXPECT_EQ(reader->Size(), 200'000);

    const struct {
        std::int64_t offset;
        std::size_t length;
        std::int64_t result;
    } cases[] = {
        {0, 10, 10},           {65'530, 20, 20},    {3, 70'000, 70'000}, {199'990, 20, 10},
        {199'990, 70'000, 10}, {150'000, 100, 100}, {200'000, 1, -9},    {-1, 5, -9},
    };
    for (const auto &[offset, length, result] : cases) {
        SCOPED_TRACE(offset);
        std::vector<std::uint8_t> read(length);
        EXPECT_EQ(reader->Read(read, offset), result);
        // A failed read has no bytes to compare, and its negative result would turn the range
        // around.
        if (result <= 0)
            continue;
        EXPECT_TRUE(std::equal(read.begin(), read.begin() + result, bytes.begin() + offset));
    }
    // 100,000 % 256 is 160, or 0xa0, and the highest byte comes first.
    EXPECT_EQ(reader->ReadUint32B(100'000), 0xa0a1a2a3);
    EXPECT_EQ(reader->ReadUint64L(0), 0x0706050403020100);
    // Only one byte is left, and half a number reads as 0.
    EXPECT_EQ(reader->ReadUint16L(199'999), 0);

    // A program that is started meanwhile doesn't hold on to the file's disk.
    const std::string listing = "ls -l /proc/self/fd | grep -qF '" + file.path() + "'";
    // The shell's ls lists the descriptors it inherited, and grep returns 0 only if the file is
    // among them.
    EXPECT_NE(std::system(listing.c_str()), 0);

    reader->Close();
    EXPECT_EQ(reader->Size(), 0);
    EXPECT_EQ(reader->Open(file.path() + "x"), RaKErrAccessFailed);
}

TEST(FileReader, readsLaterUnlessCancelled) {
    CRaActiveScheduler scheduler;
    scheduler.Install();
    const TemporaryFile file("bytes", std::vector<std::uint8_t>{1, 2, 3});
    const auto reader = makeRef<CRaFileReader>();
    ASSERT_EQ(reader->Open(file.path()), RaKErrNone);
    Observer observer;
    reader->SetObserver(&observer);
    std::vector<std::uint8_t> destination(2);
    reader->ReadAsync(destination, 0);
    EXPECT_TRUE(reader->IsBusy());
    reader->Cancel();
    EXPECT_FALSE(reader->IsBusy());
    // Two bytes are asked for at offset 2 of three, so the result is 1. It is the only one, as the
    // cancelled read reports nothing.
    reader->ReadAsync(destination, 2);
    EXPECT_TRUE(observer.results.empty());
    scheduler.Start();
    EXPECT_EQ(observer.results, std::vector<std::int64_t>{1});
    EXPECT_EQ(observer.firstByte, 3);
}
