/*
 * Opens a song through the proxy and turns a stretch of it into 16-bit samples in memory. open has
 * to succeed first, since it makes the frame reader that decodeFrom needs. decodeFrom seeks to a
 * frame, reads the compressed frames one after another, decodes them into one output buffer,
 * empties that into the result whenever it is full, and drains the decoder at the end. finishIndex
 * runs the scheduler until the index is reported done.
 */
#include "SongReader.h"

#include <algorithm>
#include <cstring>

using namespace engine;

SongReader::SongReader() {
    scheduler.Install();
}

SongReader::~SongReader() {
    proxy.Close();
}

RaResult SongReader::open(const std::string &path) {
    auto result = proxy.Open(path, nullptr);
    if (result == RaKErrNone)
        result = proxy.Parse();
    if (result == RaKErrNone) {
        frameReader_ = CreateDataReader(proxy.ReaderId(), events);
        result = frameReader_->Open(path);
    }
    return result;
}

void SongReader::finishIndex() {
    proxy.StartFrameIndexBuilding();
    // OnFrameIndexDone is what stops the scheduler, so it is started only while that call is still
    // to come.
    if (!proxy.IsFrameIndexDone())
        scheduler.Start();
}

void SongReader::OnFrameIndexDone() {
    ++finishedIndexes;
    scheduler.Stop();
}

SongReader::Sound SongReader::decodeFrom(MediaTime time, std::size_t mostSamples) {
    auto format = proxy.MediaInfo().streams.front();
    Sound sound;
    std::int64_t frame = 0;
    sound.end = proxy.Seek(time, frame);
    if (sound.end == RaKErrNone)
        sound.end = plugins_.Create(format);
    CRaMediaBufferAlloc compressed(65536, true);
    CRaMediaBufferAlloc decoded(65536, false);
    auto output = decoded.Get(8192);
    const auto take = [&] {
        // Frames before the wanted time: for 1000 ms and a buffer that starts at 950 ms, 2205 at
        // 44100 Hz, or 4410 values in stereo. Zero if the buffer starts later.
        const auto cut =
            std::max<std::int64_t>(timeToSamples(time - output->StartTime(), format.iSampleRate), 0);
        const auto count = output->Position() / sizeof(std::int16_t);
        const auto skipped = std::min(static_cast<std::size_t>(cut * format.iChannels), count);
        if (sound.samples.empty() && skipped < count)
            sound.start = output->StartTime() + samplesToTime(cut, format.iSampleRate);
        const auto old = sound.samples.size();
        sound.samples.resize(old + count - skipped);
        if (count > skipped)
            std::memcpy(sound.samples.data() + old, output->Data().data() + skipped * sizeof(std::int16_t),
                        (count - skipped) * sizeof(std::int16_t));
        output->SetPosition(0);
    };
    int unusable = 0;
    while (sound.end == RaKErrNone && sound.samples.size() < mostSamples) {
        RaFrameInfo info;
        const auto result = proxy.GetFrameInfo(frame++, info);
        if (result != RaKErrNone && result != RaKErrEof) {
            // 499 bad frames in a row are passed over; the 500th ends the song with its error.
            sound.end = ++unusable < 500 ? RaKErrNone : result;
            continue;
        }
        // The end may be reported together with a last frame, which is then still decoded.
        sound.end = result;
        if (info.size <= 0)
            continue;
        const auto input = compressed.Get(static_cast<std::size_t>(info.size));
        const auto bytesRead = input ? frameReader_->ReadFrameData(input->Data(), info.position) : 0;
        if (bytesRead != info.size) {
            sound.end = RaKErrNoData;
            break;
        }
        unusable = 0;
        input->SetTime(info.start, info.end);
        input->SetFlags(info.flags);
        // While the output fills up, the same input is offered again for the rest of its sound.
        while (sound.samples.size() < mostSamples) {
            const auto decoding = plugins_.Decode(*input, *output);
            if (decoding == RaDecodeResult::Failed)
                sound.end = RaKErrDecodingFailed;
            if (decoding != RaDecodeResult::OutputFull)
                break;
            take();
        }
    }
    while (plugins_.Drain(*output) == RaDecodeResult::OutputFull)
        take();
    take();
    plugins_.Uninit();
    sound.sampleRate = format.iSampleRate;
    sound.channels = format.iChannels;
    return sound;
}
