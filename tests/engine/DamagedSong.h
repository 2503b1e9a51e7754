/*
 * Drives a parser over bytes in memory the way playback would: parse, decode the start, seek and
 * decode there, build the frame index, then walk through the frames. The public play() makes the
 * parser, and the private one runs these steps on it. A refusal from the parser is a fine answer,
 * but a frame outside the source ends the program, and a parser that never answers shows as a
 * hang.
 */
#pragma once

#include "MemoryReader.h"
#include "engine/parsers/IRaMediaParser.h"
#include "engine/plugins/CRaPluginManager.h"

#include <cstdlib>
#include <type_traits>

// What a parser and its plug-in do with bytes that may be anything: they answer in the end, and name only
// frames that can be read.

class DamagedSong final : private IRaMediaParserObserver {
public:
    template <class Parser>
    static void play(std::span<const std::uint8_t> bytes, RaReaderId kind = RaReaderId::File) {
        DamagedSong song(bytes, kind);
        // Some parsers report to an observer and some take the reader alone. In both cases the
        // parser goes before the song that holds its reader.
        if constexpr (std::is_constructible_v<Parser, IRaDataReader &, IRaMediaParserObserver &>) {
            Parser parser(*song.reader_, song);
            song.play(parser);
        } else {
            Parser parser(*song.reader_);
            song.play(parser);
        }
    }

private:
    DamagedSong(std::span<const std::uint8_t> bytes, RaReaderId kind) {
        scheduler_.Install();
        reader_ = makeRef<MemoryReader>(bytes, kind);
    }
    // Ends the loop that play() starts while the index is being built.
    void FrameIndexDone() override { scheduler_.Stop(); }

    void play(IRaMediaParser &parser) {
        RaMediaInfo info;
        if (parser.Parse(info) != RaKErrNone)
            return;
        // at() throws if a successful Parse() lists no stream, so the plain index further down is
        // covered.
        decode(parser, info.streams.at(0), 0);
        // Three eighths lies inside the song and nine eighths behind its end: for 8000 these are
        // 3000 and 9000.
        for (const int eighths : {3, 9}) {
            std::int64_t frame = 0;
            if (parser.Seek(parser.MediaDuration() / 8 * eighths, frame) == RaKErrNone)
                decode(parser, info.streams[0], frame);
        }
        parser.StartFrameIndexBuilding();
        if (!parser.IsFrameIndexDone() && reader_->ReaderId() == RaReaderId::File)
            scheduler_.Start();
        RaFrameInfo last;
        // The empty body is enough: each frame must be answered, and the walk ends at the first
        // result that isn't RaKErrNone.
        for (std::int64_t frame = 0; parser.GetFrameInfo(frame, last) == RaKErrNone; ++frame) {
        }
    }

    void decode(IRaMediaParser &parser, RaAudioInfo format, std::int64_t frame) {
        constexpr int Frames = 12;
        constexpr int MostOutputs = 2; // some frames play for many seconds
        CRaPluginManager plugins;
        const bool canDecode = plugins.Create(format) == RaKErrNone;
        CRaMediaBufferAlloc compressed(65536, true);
        CRaMediaBufferAlloc decoded(8192, false);
        const auto output = decoded.Get(8192);
        for (const auto end = frame + Frames; frame < end; ++frame) {
            RaFrameInfo info;
            const auto result = parser.GetFrameInfo(frame, info);
            // Checked before the result is looked at, so a failing answer must hold sensible
            // values too.
            if (info.size < 0 || info.position < 0 || info.end < info.start ||
                (info.size > 0 && info.position + info.size > reader_->Size()))
                std::abort();
            // An end with a size is the last frame and is still decoded.
            if (result == RaKErrEof && info.size == 0)
                break;
            if (info.size == 0 || !canDecode)
                continue;
            // The buffer of the frame before is released by now, so the pool is free to grow for
            // one above 65536 bytes.
            const auto input = compressed.Get(static_cast<std::size_t>(info.size));
            (void)reader_->Read(input->Data(), info.position);
            input->SetTime(info.start, info.end);
            input->SetFlags(info.flags);
            int outputs = 0;
            // At most two calls of Decode() for one frame, the second with the output emptied.
            while (plugins.Decode(*input, *output) == RaDecodeResult::OutputFull && ++outputs < MostOutputs)
                output->SetPosition(0);
        }
        do {
            output->SetPosition(0);
        } while (plugins.Drain(*output) == RaDecodeResult::OutputFull);
        plugins.Uninit();
    }

    CRaActiveScheduler scheduler_;
    Ref<MemoryReader> reader_;
};
