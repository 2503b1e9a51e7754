/*
 * Turns the content of a "moov" box into two flat lists of samples with their place in the file,
 * time in seconds and key mark. read goes through the "trak" boxes; for each track it uses,
 * readDescription takes the decoder's configuration and the look, and then readSamples joins the
 * separate tables for sizes, times and key samples. A track that can't be used makes the whole
 * film unreadable. Afterwards keySampleAt and nextTimeFrom answer the player's questions from
 * these lists.
 */
#include "video/Mp4Movie.h"

#include "engine/parsers/AacConfig.h"
#include "engine/parsers/Bytes.h"
#include "engine/parsers/Mp4SampleTable.h"
#include "video/H264Decoder.h"

#include <limits>

using namespace engine;

namespace {

constexpr std::size_t MostSamples = 2'000'000; // nine hours at 60 pictures a second
constexpr std::uint32_t MostSampleBytes = 16 * 1024 * 1024;
constexpr double LongestSeconds = 24 * 3600;

// Of a "mvhd" or a "mdhd" box: units a second.
double timeScale(Bytes header) {
    // Version 1 has two dates of 8 bytes before the scale instead of 4, so it stands at 4 + 16 =
    // 20 and not at 4 + 8 = 12.
    const std::size_t at = !header.empty() && header[0] == 1 ? 20 : 12;
    return header.size() < at + 4 ? 0 : bigEndian32(&header[at]);
}

// The edit list moves a track in time: it begins after a pause, or later than with its first sample.
double shiftOf(Bytes track, double movieScale, double mediaScale) {
    const auto box = findMp4Box(findMp4Box(track, "edts"), "elst");
    const std::size_t wide = !box.empty() && box[0] == 1; // the lower halves of its numbers will do
    // A row is duration, media time and rate. In version 1 the first two take two columns each, so
    // their lower halves are columns 1 and 3 instead of 0 and 1.
    const Mp4Rows edits(box, 8, 12 + 8 * wide);
    double shift = 0;
    for (std::size_t row = 0; row < edits.count; ++row) {
        const auto from = static_cast<std::int32_t>(edits.at(row, 1 + 2 * wide));
        // A negative media time is a pause, and the first other edit ends the search. A pause of
        // 500 at 1000 units a second, then a start at 1024 of 12800, gives 0.5 - 0.08 = 0.42
        // seconds.
        if (from >= 0)
            return shift - from / mediaScale;
        shift += movieScale > 0 ? edits.at(row, wide) / movieScale : 0;
    }
    return shift;
}

// Rows of a number of samples and the value that they share.
template <class Use>
void forEachInRuns(Bytes box, std::vector<Mp4Movie::Sample> &samples, Use use) {
    // Runs (3, 512) and (2, 1024) give five samples 512, 512, 512, 1024, 1024. A count that is too
    // large stops at the last sample.
    const Mp4Rows runs(box, 8, 8);
    auto sample = samples.begin();
    for (std::size_t run = 0; run < runs.count; ++run)
        for (auto left = runs.at(run); left > 0 && sample != samples.end(); --left)
            use(*sample++, runs.at(run, 1));
}

bool readSamples(Bytes table, std::int64_t fileSize, double scale, double shift, Mp4Movie::Track &track) {
    auto &samples = track.samples;
    Mp4SampleTable(table).forEachFrame(
        fileSize,
        [&](std::int64_t position, std::uint32_t size) {
            samples.push_back({position, size});
        },
        MostSamples);
    // Summed in whole units, so that rounding errors don't pile up over a long film. At a scale of
    // 12800 and a length of 512, the third sample is at 1024 / 12800 = 0.08 seconds, plus the
    // shift.
    std::uint64_t decoded = 0;
    std::size_t timed = 0;
    double lastLength = 0;
    forEachInRuns(findMp4Box(table, "stts"), samples, [&](Mp4Movie::Sample &sample, std::uint32_t length) {
        sample.time = static_cast<double>(decoded) / scale + shift;
        decoded += length;
        lastLength = length / scale;
        ++timed;
    });
    // Samples for which the table has no time are dropped.
    samples.resize(timed);
    const Bytes offsets = findMp4Box(table, "ctts");
    track.look.hasTimes = !offsets.empty();
    forEachInRuns(offsets, samples, [&](Mp4Movie::Sample &sample, std::uint32_t offset) {
        // Read as signed, since an offset may also move a picture forward in time.
        sample.time += static_cast<std::int32_t>(offset) / scale;
    });
    const Mp4Rows keys(findMp4Box(table, "stss"), 8, 4);
    for (auto &sample : samples) {
        if (sample.size > MostSampleBytes)
            return false;
        // Without a list of key samples, decoding can begin at each of them.
        sample.isKey = keys.count == 0;
        track.end = std::max(track.end, sample.time + lastLength);
    }
    // The list counts from 1. A 0 wraps round to a huge index and is passed over like others that
    // are out of range.
    for (std::size_t row = 0; row < keys.count; ++row)
        if (const std::size_t index = keys.at(row) - 1; index < samples.size())
            samples[index].isKey = true;
    return track.end > 0 && track.end < LongestSeconds;
}

// Of the track's header: it maps a point (x, y) to (ax + cy, bx + dy).
QTransform turnOf(Bytes header) {
    const Bytes matrix = skipBytes(header, !header.empty() && header[0] == 1 ? 52 : 40);
    if (matrix.size() < 20)
        return {};
    // Only the signs are kept, so a scale in the matrix has no effect. Signs of 0, 1, -1, 0 for a,
    // b, c, d map (1, 0) to (0, 1), a quarter turn; a matrix that is neither upright nor lying
    // gives no turn.
    const auto sign = [&](std::size_t at) {
        const auto value = static_cast<std::int32_t>(bigEndian32(&matrix[at]));
        return (value > 0) - (value < 0);
    };
    const int a = sign(0), b = sign(4), c = sign(12), d = sign(16);
    const bool isUpright = a != 0 && d != 0 && b == 0 && c == 0, lies = a == 0 && d == 0 && b != 0 && c != 0;
    return isUpright || lies ? QTransform(a, b, c, d, 0, 0) : QTransform();
}

VideoLook lookOf(Bytes header, Bytes boxes) {
    VideoLook look;
    look.turn = turnOf(header);
    if (const Bytes shape = findMp4Box(boxes, "pasp"); shape.size() >= 8 && bigEndian32(&shape[4]) > 0)
        look.pixelWidth = static_cast<double>(bigEndian32(shape.data())) / bigEndian32(&shape[4]);
    const Bytes colors = findMp4Box(boxes, "colr");
    // After the four letters come three numbers of 2 bytes; the third, at 8, is the matrix. The
    // top bit of byte 10 marks the full range.
    if (colors.size() >= 11 && beginsWith(colors, "nclx") &&
        bigEndian16(&colors[8]) != decoders::VideoColors::Unknown)
        look.colors = {bigEndian16(&colors[8]), colors[10] >= 0x80};
    return look;
}

// What the decoder has to know. False for another codec.
bool readDescription(Bytes header, Bytes table, Mp4Movie::Track &track) {
    constexpr std::size_t PictureFields = 78;
    auto entries = skipBytes(findMp4Box(table, "stsd"), 8);
    const auto entry = takeMp4Box(entries);
    Bytes config;
    if (entry && (entry->is("avc1") || entry->is("avc3"))) {
        const Bytes boxes = skipBytes(entry->content, PictureFields);
        config = findMp4Box(boxes, "avcC");
        track.look = lookOf(header, boxes);
    } else if (entry && entry->is("mp4a")) {
        config = findAacConfig(skipBytes(findMp4Box(boxesOfMp4Sound(entry->content), "esds"), 4));
    }
    track.config.assign(config.begin(), config.end());
    return !config.empty();
}

} // namespace

std::size_t Mp4Movie::Track::keySampleAt(double time) const {
    // Goes backwards in decoding order. With key samples at 0 and 2 seconds, 1.9 leads to the
    // first and 2.0 to the second.
    for (auto index = samples.size(); index-- > 0;)
        if (samples[index].isKey && samples[index].time <= time)
            return index;
    return 0;
}

double Mp4Movie::Track::nextTimeFrom(std::size_t sample) const {
    // Only as many samples are searched as pictures can be out of order. Infinity remains when no
    // sample is left.
    double next = std::numeric_limits<double>::infinity();
    for (const auto last = std::min(sample + H264Decoder::MostReordered, samples.size()); sample < last;
         ++sample)
        next = std::min(next, samples[sample].time);
    return next;
}

std::optional<Mp4Movie> Mp4Movie::read(Bytes boxes, std::int64_t fileSize) {
    const double movieScale = timeScale(findMp4Box(boxes, "mvhd"));
    Mp4Movie movie;
    while (const auto box = takeMp4Box(boxes)) {
        const auto media = box->is("trak") ? findMp4Box(box->content, "mdia") : Bytes();
        const auto kind = skipBytes(findMp4Box(media, "hdlr"), 8);
        Track *const track = beginsWith(kind, "vide")   ? &movie.pictures
                             : beginsWith(kind, "soun") ? &movie.sound
                                                        : nullptr;
        // The first usable track of a kind is kept; later ones aren't even examined.
        if (!track || !track->samples.empty())
            continue;
        const auto table = findMp4Box(findMp4Box(media, "minf"), "stbl");
        const double scale = timeScale(findMp4Box(media, "mdhd"));
        // The scale is checked before shiftOf and readSamples, which both divide by it.
        if (!readDescription(findMp4Box(box->content, "tkhd"), table, *track) || scale == 0 ||
            !readSamples(table, fileSize, scale, shiftOf(box->content, movieScale, scale), *track))
            return {};
    }
    return movie.pictures.samples.empty() ? std::nullopt : std::optional(std::move(movie));
}
