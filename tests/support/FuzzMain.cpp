// Runs a fuzz target without a fuzzer: over each sample cut short
// and with bytes changed, always the same way.
#include "Fuzz.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>
#include <string>
#include <vector>

namespace {

constexpr int RoundsPerSample = 100;
// No sample is read beyond this, which bounds the copy made in every round.
constexpr std::size_t MostBytes = 64 * 1024;

// The buffer starts at full size and shrinks to what was really read, so a file that cannot be
// opened gives an empty vector.
std::vector<std::uint8_t> readStart(const std::filesystem::path &path) {
    std::ifstream file(path, std::ios::binary);
    std::vector<std::uint8_t> bytes(MostBytes);
    file.read(reinterpret_cast<char *>(bytes.data()), MostBytes);
    bytes.resize(static_cast<std::size_t>(file.gcount()));
    return bytes;
}

void damage(std::vector<std::uint8_t> &bytes, std::mt19937 &random) {
    // The limit is raised to at least 1, since a remainder by zero is undefined; below(0) is
    // therefore 0.
    const auto below = [&](std::size_t limit) { return random() % std::max<std::size_t>(limit, 1); };
    if (below(2) == 0)
        bytes.resize(below(bytes.size()));
    // Headers are short and decide most, so half of the changes go there.
    for (auto changes = below(12); changes > 0 && !bytes.empty(); --changes) {
        const auto reach = below(2) == 0 ? std::min<std::size_t>(bytes.size(), 256) : bytes.size();
        bytes[below(reach)] = static_cast<std::uint8_t>(below(4) == 0 ? 0xff : random());
    }
}

} // namespace

int main(int argc, char **argv) {
    if (argc < 2)
        return 2;
    int samples = 0;
    for (const auto &entry : std::filesystem::directory_iterator(argv[1])) {
        if (!entry.path().filename().string().starts_with(FuzzSamples))
            continue;
        ++samples;
        const auto whole = readStart(entry.path());
        // Seeded anew for each sample, so its damage does not depend on the order in which the
        // folder lists the files.
        std::mt19937 random(1);
        for (int round = 0; round < RoundsPerSample; ++round) {
            auto bytes = whole;
            damage(bytes, random);
            LLVMFuzzerTestOneInput(bytes.data(), bytes.size());
        }
    }
    std::printf("%d samples\n", samples);
    // A run that matched no sample fails, so a wrong folder or prefix does not pass unnoticed.
    return samples > 0 ? 0 : 1;
}
