/*
 * Keeps each band's scale factor through the subframes of a frame. A read first fits the last sent
 * set to the present bands, then replaces it with a whole set or applies changes, and finally
 * finds the peak from which decibelsFiner measures.
 */
#include "decoders/wmapro/ScaleFactors.h"

namespace decoders::wmapro {

bool ScaleFactors::read(BitReader &bits, const WmaTables &tables, const WmaProConfig::SubframeSize &size,
                        bool isFirstSubframe) {
    const int bandCount = size.bandCount();
    // Always fitted from the set as sent, so that errors don't build up over several sizes.
    for (int band = 0; sentFor_ && band < bandCount; ++band)
        values_[band] = sent_[sentFor_->bandAt(size, band)];
    if (isFirstSubframe || bits.readBit()) {
        if (!sentFor_)
            readWhole(bits, tables.scaleFactors, bandCount);
        else if (!readChanges(bits, tables.scaleFactorChanges, bandCount))
            return false;
        sent_ = values_;
        // Only the address is kept, so the size must outlive this object's use of it.
        sentFor_ = &size;
    }
    peak_ = std::ranges::max(std::span(values_).first(bandCount));
    return true;
}

void ScaleFactors::readWhole(BitReader &bits, const wma::CodeTable &table, int bandCount) {
    constexpr int NoDifference = 60;
    step_ = static_cast<int>(bits.read(2)) + 1;
    // With a step of 2 the value starts at 22, and the symbols 60 and 63 give 22 and 25.
    int value = 45 / step_;
    for (int band = 0; band < bandCount; ++band)
        values_[band] = value += table.code.read(bits) - NoDifference;
}

bool ScaleFactors::readChanges(BitReader &bits, const wma::CodeTable &table, int bandCount) {
    for (int band = 0; band < bandCount; ++band) {
        const int symbol = table.code.read(bits);
        if (symbol == wma::EndOfBlock)
            break;
        const int level = symbol == wma::Escape ? bits.read(8) : table.values[symbol][1];
        // The run skips unchanged bands, and the loop's own increment passes the changed one. A
        // run beyond the last band is damage.
        band += symbol == wma::Escape ? bits.read(5) : table.values[symbol][0];
        if (band >= bandCount)
            return false;
        values_[band] += bits.readBit() ? level : -level;
    }
    return true;
}

} // namespace decoders::wmapro
