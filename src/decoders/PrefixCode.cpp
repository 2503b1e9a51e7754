/*
 * Turns the lengths and codes of a Huffman code into lookup tables, so that a match takes one or
 * two array reads. The constructor first measures how many bits the longer codes add below each
 * root entry, then lays out the second tables, and last fills in the symbols through place(). All
 * tables share one vector, with the root at its start. Overlaps and gaps both throw.
 */
#include "decoders/PrefixCode.h"

#include <algorithm>
#include <limits>
#include <stdexcept>

namespace decoders {

namespace {
constexpr int MostRootBits = 9;
// Less the 9 bits of the root, 15 are left, the most that the 4 bits of Entry::moreBits can say.
constexpr int MostBits = 24;
// A table has to start below this for its start to fit the 20 bits of Entry::value.
constexpr std::size_t MostEntries = 1 << 20;
} // namespace

PrefixCode::PrefixCode(std::span<const std::uint8_t> lengths, std::span<const std::uint32_t> codes) {
    if (lengths.size() != codes.size() || lengths.size() > std::numeric_limits<std::uint16_t>::max())
        throw std::invalid_argument("a prefix code needs one length for each code");
    const int longest = lengths.empty() ? 0 : *std::max_element(lengths.begin(), lengths.end());
    if (longest == 0 || longest > MostBits)
        throw std::invalid_argument("a prefix code has between 1 and 24 bits");

    rootBits_ = std::min(longest, MostRootBits);
    const auto rootSize = std::size_t{1} << rootBits_;
    // Holds only for codes of at least rootBits_ bits, as a shorter one would make the shift
    // negative.
    const auto rootOf = [&](std::size_t symbol) { return codes[symbol] >> (lengths[symbol] - rootBits_); };

    // How many bits the longest code below each root entry adds.
    std::vector<std::uint8_t> moreBits(rootSize);
    for (std::size_t i = 0; i < lengths.size(); ++i) {
        if (codes[i] >> lengths[i] != 0)
            throw std::invalid_argument("a code of the prefix code is wider than its length");
        if (lengths[i] > rootBits_)
            moreBits[rootOf(i)] = std::max<std::uint8_t>(moreBits[rootOf(i)], lengths[i] - rootBits_);
    }
    entries_.resize(rootSize);
    for (std::size_t root = 0; root < rootSize; ++root) {
        if (moreBits[root] == 0)
            continue;
        if (entries_.size() >= MostEntries)
            throw std::invalid_argument("the prefix code is too large");
        entries_[root] = {.moreBits = moreBits[root], .value = static_cast<std::uint32_t>(entries_.size())};
        entries_.resize(entries_.size() + (std::size_t{1} << moreBits[root]));
    }

    for (std::size_t i = 0; i < lengths.size(); ++i) {
        const Entry entry{.length = lengths[i], .value = static_cast<std::uint32_t>(i)};
        if (lengths[i] > rootBits_) {
            const Entry &root = entries_[rootOf(i)];
            const int rest = lengths[i] - rootBits_;
            place(root.value, root.moreBits, codes[i] & ((1u << rest) - 1), rest, entry);
        } else if (lengths[i] > 0) {
            place(0, rootBits_, codes[i], lengths[i], entry);
        }
    }
    // An entry still empty is a bit pattern that no code begins.
    if (std::any_of(entries_.begin(), entries_.end(),
                    [](const Entry &entry) { return entry.length == 0 && entry.moreBits == 0; }))
        throw std::invalid_argument("the prefix code is not complete");
}

// Fills every entry of a table that begins with the code.
void PrefixCode::place(std::size_t table, int tableBits, std::uint32_t code, int codeBits, Entry entry) {
    // In a root of 9 bits the code 101 leaves 6 bits free, so it fills the 64 entries from 320 to
    // 383.
    const int free = tableBits - codeBits;
    for (std::size_t i = 0; i < std::size_t{1} << free; ++i) {
        Entry &target = entries_[table + (std::size_t{code} << free) + i];
        if (target.length != 0 || target.moreBits != 0)
            throw std::invalid_argument("a code of the prefix code begins with another one");
        target = entry;
    }
}

} // namespace decoders
