/*
 * Measures a song that comes over HTTP from a local server: how long opening it takes, and how
 * fast its whole body arrives. Song sets up the application object, the connection factory and the
 * server's answer, and makes a new reader at each open. A failed open gives null, which both
 * benchmarks report as an error.
 */
#include "engine/core/RRaMsgQueue.h"
#include "engine/readers/CRaHttpReader.h"
#include "platform/streams/ServerConnection.h"
#include "support/LocalServer.h"

#include <QCoreApplication>
#include <benchmark/benchmark.h>

namespace {

// Connections wait in an event loop.
void startApplication() {
    // Static, since QCoreApplication keeps references to the count and the arguments for its whole
    // life. Further calls find the application already made.
    static int count = 1;
    static char name[] = "benchmark";
    static char *arguments[] = {name, nullptr};
    static const QCoreApplication application(count, arguments);
}

class Song {
public:
    explicit Song(std::size_t size) {
        startApplication();
        engine::Connections.set(createServerConnection);
        server_.answer("/song", {.body = std::string(size, 's')});
    }

    Ref<IRaDataReader> open() {
        auto reader = CreateDataReader(RaReaderId::Http, events_);
        return reader->Open(server_.url("/song")) == RaKErrNone ? reader : nullptr;
    }

private:
    LocalServer server_;
    CRaActiveScheduler scheduler_;
    RRaMsgQueue events_;
};

// Until the first bytes can be read.
void openStream(benchmark::State &state) {
    Song song(100'000);
    for (auto _ : state)
        if (!song.open())
            state.SkipWithError("not opened");
}
// From the server into the cache file, read to its end.
void fetchStream(benchmark::State &state) {
    constexpr std::size_t Size = 200'000'000;
    Song song(Size);
    for (auto _ : state) {
        const auto reader = song.open();
        std::uint8_t last = 0;
        // One byte at offset 199,999,999, the last of the body, so the read succeeds only when the
        // end is there.
        if (!reader || reader->Read(std::span(&last, 1), Size - 1) != 1)
            state.SkipWithError("not fetched");
    }
    state.SetBytesProcessed(static_cast<std::int64_t>(Size) * state.iterations());
}
} // namespace

BENCHMARK(openStream)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(fetchStream)->Unit(benchmark::kMillisecond)->UseRealTime();
