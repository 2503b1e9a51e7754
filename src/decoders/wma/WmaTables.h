#pragma once

#include "decoders/PrefixCode.h"

#include <array>
#include <memory>
#include <string>
#include <string_view>

namespace decoders::wma {

// A prefix code whose symbols stand for up to four numbers each.
struct CodeTable {
    using Values = std::array<std::uint16_t, 4>;

    PrefixCode code;
    std::vector<Values> values; // by symbol
};

// In a run-level code all other symbols have a run and a level.
enum RunLevelSymbol { Escape = 0, EndOfBlock = 1 };

} // namespace decoders::wma

// The tables without which no WMA stream can be decoded. They don't come with the program: tables.md
// describes the file that they are read from.
struct WmaTables {
    using CodeTable = decoders::wma::CodeTable;

    struct Result {
        std::shared_ptr<const WmaTables> tables; // null when there is a problem
        std::string problem = {};                // in English, with the line or the table that has it
    };
    [[nodiscard]] static Result parse(std::string_view text);
    [[nodiscard]] static Result read(const std::string &path);

    // Versions 1 and 2
    CodeTable envelope;
    CodeTable noiseGains;
    std::array<CodeTable, 6> coefficients; // three pairs; the second of each is for the side channel
    std::vector<std::vector<float>> lspCodebook;

    // Pro. The last symbol of the three vector codes is the escape to the next smaller one.
    CodeTable scaleFactors;
    CodeTable scaleFactorChanges;
    std::array<CodeTable, 2> proCoefficients;
    CodeTable quadruples;
    CodeTable pairs;
    CodeTable singles;
    std::array<std::vector<float>, 3> matrices; // for 4, 5 and 6 channels, row by row
};
