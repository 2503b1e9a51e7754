#pragma once

#include "engine/parsers/Mp4Boxes.h"
#include "video/H264Sequence.h"
#include "video/VideoLook.h"

#include <QImage>
#include <deque>
#include <memory>
#include <vector>

class ISVCDecoder;

struct VideoPicture {
    double time = 0;
    QImage pixels; // upright; its dots per metre tell the shape of its pixels
};

// Makes pictures of an MP4 file's H.264 samples. One thread at a time.
class H264Decoder {
public:
    // So many may be decoded before one that is shown earlier.
    static constexpr std::size_t MostReordered = 16;

    // From the "avcC" box; null when it describes a stream that can't be decoded.
    [[nodiscard]] static std::shared_ptr<H264Decoder> create(engine::Bytes config,
                                                             const VideoLook &look = {});
    ~H264Decoder();

    // Pictures before this time are only needed for the others and get no pixels.
    void setFirstShown(double time) { firstShown_ = time; }
    // Pictures come in the order in which they are shown, and so perhaps with a later sample: none comes
    // while an earlier one may follow. The next time is the earliest of all later samples.
    [[nodiscard]] std::vector<VideoPicture> decode(engine::Bytes sample, double time, double nextTime);

private:
    H264Decoder() = default;
    void appendUnit(engine::Bytes unit);
    void findPlace(engine::Bytes picture);
    void keep(const decoders::VideoPlanes &planes, double time);
    [[nodiscard]] std::vector<VideoPicture> takeReady(double nextTime);
    [[nodiscard]] QImage pixelsOf(const decoders::VideoPlanes &planes);
    [[nodiscard]] QImage &unusedPixels(QSize size);
    [[nodiscard]] double pixelWidth() const;

    ISVCDecoder *decoder_ = nullptr;
    std::size_t lengthBytes_ = 4;      // before each NAL unit of a sample
    std::vector<std::uint8_t> stream_; // the units with start codes instead
    VideoLook look_;
    H264Sequence sequence_;
    std::vector<VideoPicture> waiting_; // by their time, or by their place if the file tells no times
    std::vector<QImage> pixels_;        // of all pictures that may be in use
    // Among all pictures, in the order in which they are shown.
    std::int64_t place_ = 0, placeOfReference_ = 0, placeOfKey_ = 0;
    std::deque<double> times_; // of those that wait
    double firstShown_ = 0;
};
