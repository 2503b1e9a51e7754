/*
 * Writes the bits of one frame of replication data, field by field in the order in which a decoder
 * reads them. SbrPayload::write puts the header first, then the envelope, noise and tones, and at
 * the end the stereo image from writeStereo. Both bands and write start from the same Range, so
 * the number of values written fits the bands that the reader derives from the header.
 */
#include "SbrPayload.h"

#include "support/BitWriter.h"

namespace {

constexpr decoders::aac::SbrRange Range{.start = 10, .stop = 9};

BitWriter writeStereo(const SbrPayload::StereoImage &image) {
    constexpr int BandCounts[] = {10, 20, 34};
    BitWriter bits;
    bits.write(2, 2); // parametric stereo
    bits.write(1, 1); // a header
    for (const auto mode : {image.levelMode, image.coherenceMode}) {
        bits.write(1, 1);
        bits.write(mode, 3);
    }
    bits.write(0, 1);     // no phases
    bits.write(0b001, 3); // one envelope
    // Only the first band carries a value; the rest repeat the code for no difference. The mode
    // selects the number of bands modulo 3. Levels of mode 3 and above use another code table,
    // where no difference is a 1: mode 4 gives the first code and then 19 ones.
    const auto writeBands = [&](std::uint32_t mode, SbrPayload::Code first, std::uint32_t noDifference) {
        bits.write(0, 1);
        bits.write(first.bits, first.length);
        for (int band = 1; band < BandCounts[mode % 3]; ++band)
            bits.write(noDifference, 1);
    };
    writeBands(image.levelMode, image.level, image.levelMode >= 3);
    writeBands(image.coherenceMode, image.coherence, 0);
    return bits;
}

} // namespace

decoders::aac::FrequencyBands SbrPayload::bands(int coreRate) {
    // Must be what a reader assumes when the header leaves out its optional parts, as the one in
    // write does.
    constexpr int LimiterBands = 2;
    return *makeFrequencyBands(Range, LimiterBands, 2 * coreRate);
}

std::vector<std::uint8_t> SbrPayload::write(int coreRate) const {
    const auto range = bands(coreRate);
    const int highBands = range.envelope[1].count, noiseBands = range.noise.count;
    const int channels = balance ? 2 : 1;
    BitWriter bits;
    bits.write(hasChecksum ? 14 : 13, 4);
    if (hasChecksum)
        bits.write(0x155, 10); // a wrong one: nobody minds
    bits.write(1, 1);          // a header
    bits.write(0, 1);
    bits.write(Range.start, 4);
    bits.write(Range.stop, 4);
    // These zeros also say that no optional header parts follow.
    bits.write(0, 3 + 2 + 2);

    bits.write(0, 1);
    if (balance)
        bits.write(1, 1);
    bits.write(0b00001, 5);      // one envelope of high resolution
    // Two bits for each channel: one for its envelope and one for its noise.
    bits.write(0, 2 * channels); // told by differences in frequency
    for (int band = 0; band < noiseBands; ++band)
        bits.write(inverseFiltering, 2);
    for (int channel = 0; channel < channels; ++channel) {
        constexpr std::uint32_t Quiet = 30, Middle = 6;
        const bool isBalance = channel == 1;
        // The first band is sent as a plain number, with one bit less for a balance. All further
        // bands are differences of 0, whose code has one bit for a balance and two for a level.
        bits.write(isBalance ? *balance : level, isBalance ? 6 : 7);
        for (int band = 1; band < highBands; ++band)
            bits.write(0, isBalance ? 1 : 2);
        bits.write(isBalance ? Middle : Quiet, 5);
        bits.write(0, noiseBands - 1);
    }
    // Without a tone the flag is all that a channel gets. A coupled pair has the tone in both
    // channels.
    for (int channel = 0; channel < channels; ++channel) {
        bits.write(tone >= 0, 1);
        for (int band = 0; tone >= 0 && band < highBands; ++band)
            bits.write(band == tone, 1);
    }
    bits.write(stereo.has_value(), 1);
    if (stereo) {
        const auto image = writeStereo(*stereo);
        // The size is told in whole bytes, in 4 bits where 15 would announce a longer form, so the
        // image must stay below 15 bytes. Modes 2 and 2 with codes of 6 and 4 bits make 93 bits:
        // 12 bytes, with 3 bits of padding.
        const auto bytes = static_cast<std::uint32_t>(image.size() + 7) / 8;
        bits.write(bytes, 4);
        bits.write(image);
        bits.write(0, static_cast<int>(8 * bytes - image.size()));
    }
    return bits.bytes();
}
