#pragma once

#include "decoders/BitReader.h"

#include <cstdint>
#include <span>
#include <vector>

namespace decoders {

// A variable-length code. Symbol i is written as the `lengths[i]` low bits of `codes[i]`; a length of 0
// leaves the symbol out. The set has to be complete, so that any bits whatever are some symbol: anything else
// is a mistake in the table, and the constructor throws std::invalid_argument.
class PrefixCode {
public:
    PrefixCode(std::span<const std::uint8_t> lengths, std::span<const std::uint32_t> codes);

    struct Match {
        int symbol;
        int length;
    };
    // The symbol that stands first in BitReader::window().
    [[nodiscard]] Match match(std::uint64_t window) const noexcept {
        const Entry *entry = &m_entries[window >> (64 - m_rootBits)];
        if (entry->moreBits != 0)
            entry = &m_entries[entry->value + (window << m_rootBits >> (64 - entry->moreBits))];
        return {entry->value, entry->length};
    }

    int read(BitReader &bits) const noexcept {
        const auto [symbol, length] = match(bits.window());
        bits.skip(static_cast<std::size_t>(length));
        return symbol;
    }

private:
    // Short codes are found in the first 2^m_rootBits entries. An entry with moreBits leads to a table for
    // the rest of the longer ones, at `value`.
    struct Entry {
        std::uint16_t value = 0;
        std::uint8_t length = 0;
        std::uint8_t moreBits = 0;
    };
    void place(std::size_t table, int tableBits, std::uint32_t code, int codeBits, Entry entry);

    int m_rootBits = 1;
    std::vector<Entry> m_entries;
};

} // namespace decoders
