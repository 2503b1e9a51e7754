#pragma once

#include "decoders/BitReader.h"

#include <cstdint>
#include <span>
#include <vector>

namespace decoders {

// A Huffman (prefix) code. Symbol i is written as the `lengths[i]` low bits of `codes[i]`; a length of 0
// leaves the symbol out. The set has to be complete, so that any bits whatever are some symbol: anything else
// is a mistake in the table, and the constructor throws std::invalid_argument.
class PrefixCode {
public:
    PrefixCode() = default; // to be assigned to before it is used
    PrefixCode(std::span<const std::uint8_t> lengths, std::span<const std::uint32_t> codes);

    struct Match {
        int symbol;
        int length;
    };
    // The symbol that stands first in BitReader::window().
    [[nodiscard]] Match match(std::uint64_t window) const noexcept {
        const Entry *entry = &entries_[window >> (64 - rootBits_)];
        if (entry->moreBits != 0)
            entry = &entries_[entry->value + (window << rootBits_ >> (64 - entry->moreBits))];
        return {static_cast<int>(entry->value), static_cast<int>(entry->length)};
    }

    int read(BitReader &bits) const noexcept {
        const auto [symbol, length] = match(bits.window());
        bits.skip(static_cast<std::size_t>(length));
        return symbol;
    }

private:
    // Short codes are found in the first 2^rootBits_ entries. An entry with moreBits leads to a table for
    // the rest of the longer ones, at `value`.
    struct Entry {
        std::uint32_t length : 8 = 0;
        std::uint32_t moreBits : 4 = 0;
        std::uint32_t value : 20 = 0;
    };
    void place(std::size_t table, int tableBits, std::uint32_t code, int codeBits, Entry entry);

    int rootBits_ = 1;
    std::vector<Entry> entries_;
};

} // namespace decoders
