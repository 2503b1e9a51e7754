/*
 * Has RenderThread call the render callback every hundredth of a second and drops the samples.
 */
#include "platform/audio/SilentOutput.h"

namespace {
constexpr int BlocksPerSecond = 100;
}

RaResult SilentOutput::open(AudioFormat format, RenderCallback render) {
    stop();
    render_ = std::move(render);
    // At 44100 Hz in stereo a block is 441 * 2 = 882 samples.
    block_.resize(static_cast<std::size_t>(format.sampleRate / BlocksPerSecond * format.channels));
    return RaKErrNone;
}

RaResult SilentOutput::start() {
    thread_.start([this] {
        render_(block_);
        return std::chrono::nanoseconds(std::chrono::seconds(1)) / BlocksPerSecond;
    });
    return RaKErrNone;
}
