/*
 * Turns length-prefixed H.264 samples into images in the order in which they are shown. create()
 * queues the parameter sets in stream_; decode() adds a sample's units, runs the decoder, and
 * keep() sorts the result into waiting_, from which takeReady() releases what nothing later should
 * precede. If the file tells no times, findPlace() works out the order from the numbers in the
 * pictures, and times_ lends the times out again afterwards. Parameter sets must come before the
 * pictures that rely on them, as sequence_ tells how to read those.
 */
#include "video/H264Decoder.h"

#include "engine/parsers/Bytes.h"

#include <cmath>
#include <wels/codec_api.h>

namespace {

constexpr int FirstHighBitDepthProfile = 110;

// Takes a NAL unit that follows its length.
engine::Bytes takeUnit(engine::Bytes &bytes, std::size_t lengthBytes) {
    std::size_t length = 0;
    // The length is big-endian: 00 00 01 02 is 258. One that reaches beyond the end is cut to what
    // is left, so a damaged sample still comes to an end.
    for (const auto byte : bytes.first(std::min(lengthBytes, bytes.size())))
        length = length << 8 | byte;
    bytes = engine::skipBytes(bytes, lengthBytes);
    const auto unit = bytes.first(std::min(length, bytes.size()));
    bytes = bytes.subspan(unit.size());
    return unit;
}

} // namespace

std::shared_ptr<H264Decoder> H264Decoder::create(engine::Bytes config, const VideoLook &look) {
    std::shared_ptr<H264Decoder> made(new H264Decoder);
    made->look_ = look;
    if (config.size() < 6 || config[1] >= FirstHighBitDepthProfile || WelsCreateDecoder(&made->decoder_) != 0)
        return nullptr;
    int silence = WELS_LOG_QUIET;
    made->decoder_->SetOption(DECODER_OPTION_TRACE_LEVEL, &silence);
    SDecodingParam settings{};
    settings.uiTargetDqLayer = UCHAR_MAX;
    settings.eEcActiveIdc = ERROR_CON_SLICE_COPY;
    settings.sVideoProperty.eVideoBsType = VIDEO_BITSTREAM_AVC;
    if (made->decoder_->Initialize(&settings) != 0)
        return nullptr;

    // The sequence parameter sets, then the picture parameter sets; they go in with the first sample.
    made->lengthBytes_ = (config[4] & 3u) + 1;
    config = config.subspan(5);
    // The count of sequence sets is in the low five bits of its byte, while that of the picture
    // sets fills a whole one. Each set follows a length of two bytes.
    for (const int countMask : {0x1f, 0xff}) {
        int count = config.empty() ? 0 : config[0] & countMask;
        for (config = engine::skipBytes(config, 1); count > 0; --count)
            made->appendUnit(takeUnit(config, 2));
    }
    return made;
}

H264Decoder::~H264Decoder() {
    if (!decoder_)
        return;
    decoder_->Uninitialize();
    WelsDestroyDecoder(decoder_);
}

void H264Decoder::appendUnit(engine::Bytes unit) {
    if (unit.empty())
        return;
    const int type = unit[0] & 0x1f;
    if (type == H264Sequence::UnitType) {
        sequence_ = H264Sequence::read(unit);
        unit = sequence_.unit;
    } else if (type == H264Sequence::PictureType || type == H264Sequence::KeyPictureType) {
        findPlace(unit);
    }
    stream_.insert(stream_.end(), {0, 0, 0, 1});
    stream_.insert(stream_.end(), unit.begin(), unit.end());
}

// Its number begins anew after so many digits, and with each key picture.
void H264Decoder::findPlace(engine::Bytes picture) {
    const std::int64_t numbers = std::int64_t{1} << sequence_.numbering.digits;
    const std::int64_t number = sequence_.numberOf(picture);
    if ((picture[0] & 0x1f) == H264Sequence::KeyPictureType) {
        // Two rounds on, not one, as the last picture may lie half a round before its reference:
        // with 16 numbers, place 47 and a reference at 55, one round would give 48, but two give
        // 64, past both.
        placeOfKey_ = (place_ / numbers + 2) * numbers;
        place_ = placeOfKey_ + number;
    } else {
        // Takes the nearer way round: with 16 numbers and a reference at 46, number 2 is 4 ahead,
        // at place 50, and number 12 is 2 back, at place 44.
        const auto way = (number - placeOfReference_) & (numbers - 1);
        place_ = placeOfReference_ + (2 * way < numbers ? way : way - numbers);
    }
    const bool othersReferToIt = (picture[0] & 0x60) != 0;
    if (othersReferToIt)
        placeOfReference_ = place_;
}

std::vector<VideoPicture> H264Decoder::decode(engine::Bytes sample, double time, double nextTime) {
    while (!sample.empty())
        appendUnit(takeUnit(sample, lengthBytes_));
    if (!stream_.empty()) {
        unsigned char *planes[3] = {};
        SBufferInfo picture{};
        decoder_->DecodeFrameNoDelay(stream_.data(), static_cast<int>(stream_.size()), planes, &picture);
        stream_.clear();
        const auto &memory = picture.UsrData.sSystemBuffer;
        decoders::VideoPlanes decoded{memory.iWidth, memory.iHeight,    planes[0],        planes[1],
                                      planes[2],     memory.iStride[0], memory.iStride[1]};
        if (sequence_.isBlackAndWhite) // the decoder has left anything there
            decoded.blueness = decoded.redness = nullptr;
        if (picture.iBufferStatus == 1)
            keep(decoded, time);
    }
    return takeReady(nextTime);
}

void H264Decoder::keep(const decoders::VideoPlanes &planes, double time) {
    double order = time;
    if (!look_.hasTimes) {
        order = static_cast<double>(place_);
        times_.push_back(time); // of whichever is shown next
    }
    // Without times it isn't known yet when this picture is shown, so it gets its pixels, and
    // takeReady() drops them if it proves too early.
    const bool isShown = !look_.hasTimes || time >= firstShown_;
    waiting_.insert(std::ranges::upper_bound(waiting_, order, {}, &VideoPicture::time),
                    {order, isShown ? pixelsOf(planes) : QImage()});
}

std::vector<VideoPicture> H264Decoder::takeReady(double nextTime) {
    const bool isEnd = std::isinf(nextTime);
    const double next = look_.hasTimes || isEnd ? nextTime : static_cast<double>(placeOfKey_ - 1);
    const auto most = static_cast<std::ptrdiff_t>(look_.hasTimes ? MostReordered // else the times are wrong
                                                                 : sequence_.numbering.mostReordered);
    auto ready = std::ranges::upper_bound(waiting_, next, {}, &VideoPicture::time);
    // With at most 2 reordered and places 80, 82, 84 and 88 waiting, the first two go out even if
    // no key picture has followed. A limit of 0 lets each picture out at once.
    if (!isEnd && waiting_.end() - ready > most)
        ready = waiting_.end() - most;
    std::vector<VideoPicture> pictures(std::move_iterator(waiting_.begin()), std::move_iterator(ready));
    waiting_.erase(waiting_.begin(), ready);
    if (look_.hasTimes)
        return pictures;
    for (auto &[time, pixels] : pictures) {
        // keep() adds one time with each picture, so there is one left here. The first in decoding
        // order goes to the first shown.
        time = times_.front();
        times_.pop_front();
        if (time < firstShown_)
            pixels = {};
    }
    return pictures;
}

QImage H264Decoder::pixelsOf(const decoders::VideoPlanes &planes) {
    QImage &pixels = unusedPixels({planes.width, planes.height});
    if (pixels.isNull()) // there is no memory for it
        return pixels;
    planes.writeRgb(reinterpret_cast<QRgb *>(pixels.bits()), look_.colors.value_or(sequence_.colors));
    constexpr int AcrossAMeter = 10'000;
    pixels.setDotsPerMeterX(AcrossAMeter);
    // More dots per metre down than across mean a wide pixel: a width of 4 / 3 gives 13333 against
    // 10000.
    pixels.setDotsPerMeterY(qRound(AcrossAMeter * pixelWidth()));
    return pixels.transformed(look_.turn);
}

// New memory would take more time than the colours.
QImage &H264Decoder::unusedPixels(QSize size) {
    // A detached buffer is shared with no picture handed out, so writing to it neither changes one
    // in use nor makes a copy.
    for (QImage &old : pixels_)
        if (old.isDetached() && old.size() == size)
            return old;
    // This also clears out a null image left by a failed allocation. Pictures that still share a
    // buffer keep its memory.
    std::erase_if(pixels_, [&](const QImage &old) { return old.size() != size; });
    return pixels_.emplace_back(size, QImage::Format_RGB32);
}

// As it is seen, for a height of 1.
double H264Decoder::pixelWidth() const {
    constexpr double Least = 0.1; // that can be meant
    double width = look_.pixelWidth;
    // A height of 0 counts as 1, and a ratio of 0 falls below Least and so ends as square pixels.
    if (SVuiSarInfo told{}; width == 0 && decoder_->GetOption(DECODER_OPTION_GET_SAR_INFO, &told) == 0)
        width = static_cast<double>(told.uiSarWidth) / std::max(told.uiSarHeight, 1u);
    if (width < Least || width > 1 / Least)
        return 1;
    // A quarter turn swaps the sides of a pixel, so 4 / 3 becomes 3 / 4.
    const bool lay = look_.turn.m11() == 0;
    return lay ? 1 / width : width;
}
