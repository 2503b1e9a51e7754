#include "video/H264Decoder.h"

#include "engine/parsers/Bytes.h"
#include "video/H264Sequence.h"

#include <wels/codec_api.h>

namespace {

constexpr int FirstHighBitDepthProfile = 110;

// From studio-range Y'CbCr to RGB, in 1/256.
struct ColorMatrix {
    int redFromV, greenFromU, greenFromV, blueFromU;
};
constexpr ColorMatrix Bt601{409, 100, 208, 516};
constexpr ColorMatrix Bt709{459, 55, 136, 541}; // of high definition

QImage rgbOf(const SBufferInfo &picture) {
    const auto &planes = picture.UsrData.sSystemBuffer;
    const int width = planes.iWidth & ~1;
    QImage rgb(width, planes.iHeight, QImage::Format_RGB32);
    const auto matrix = planes.iHeight > 576 ? Bt709 : Bt601;
    const auto level = [](int value) { return static_cast<QRgb>(std::clamp(value >> 8, 0, 255)); };
    for (int row = 0; row < rgb.height(); ++row) {
        const auto *luma = picture.pDst[0] + row * planes.iStride[0];
        const auto *blueness = picture.pDst[1] + row / 2 * planes.iStride[1];
        const auto *redness = picture.pDst[2] + row / 2 * planes.iStride[1];
        auto *pixel = reinterpret_cast<QRgb *>(rgb.scanLine(row));
        for (int pair = 0; pair < width / 2; ++pair) {
            const int u = blueness[pair] - 128, v = redness[pair] - 128;
            const int red = matrix.redFromV * v, blue = matrix.blueFromU * u;
            const int green = -matrix.greenFromU * u - matrix.greenFromV * v;
            for (const int column : {2 * pair, 2 * pair + 1}) {
                const int y = 298 * (luma[column] - 16) + 128;
                pixel[column] = 0xff000000 | level(y + red) << 16 | level(y + green) << 8 | level(y + blue);
            }
        }
    }
    return rgb;
}

// Takes a NAL unit that follows its length.
engine::Bytes takeUnit(engine::Bytes &bytes, std::size_t lengthBytes) {
    std::size_t length = 0;
    for (const auto byte : bytes.first(std::min(lengthBytes, bytes.size())))
        length = length << 8 | byte;
    bytes = engine::skipBytes(bytes, lengthBytes);
    const auto unit = bytes.first(std::min(length, bytes.size()));
    bytes = bytes.subspan(unit.size());
    return unit;
}

} // namespace

std::shared_ptr<H264Decoder> H264Decoder::create(engine::Bytes config) {
    std::shared_ptr<H264Decoder> made(new H264Decoder);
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
    stream_.insert(stream_.end(), {0, 0, 0, 1});
    if ((unit[0] & 0x1f) != H264Sequence::UnitType) {
        stream_.insert(stream_.end(), unit.begin(), unit.end());
        return;
    }
    const auto sequence = H264Sequence::read(unit);
    stream_.insert(stream_.end(), sequence.unit.begin(), sequence.unit.end());
}

std::vector<VideoPicture> H264Decoder::decode(engine::Bytes sample, double time, double nextTime) {
    while (!sample.empty())
        appendUnit(takeUnit(sample, lengthBytes_));
    if (!stream_.empty()) {
        unsigned char *planes[3] = {};
        SBufferInfo picture{};
        decoder_->DecodeFrameNoDelay(stream_.data(), static_cast<int>(stream_.size()), planes, &picture);
        stream_.clear();
        if (picture.iBufferStatus == 1)
            waiting_.insert(std::ranges::upper_bound(waiting_, time, {}, &VideoPicture::time),
                            {time, time < firstShown_ ? QImage() : rgbOf(picture)});
    }

    auto ready = std::ranges::upper_bound(waiting_, nextTime, {}, &VideoPicture::time);
    if (ready == waiting_.begin() && waiting_.size() > MostReordered) // the times are wrong
        ++ready;
    std::vector<VideoPicture> pictures(std::move_iterator(waiting_.begin()), std::move_iterator(ready));
    waiting_.erase(waiting_.begin(), ready);
    return pictures;
}
