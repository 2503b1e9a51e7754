/*
 * Makes up Huffman codes and number tables and turns them into text for WmaTables::parse. The
 * encoders write with the codes of Tables::get(), while parsedTables hands the decoders the parsed
 * text of that same object, so both sides agree. Code derives its words from costs; differences,
 * runsAndLevels and vectors choose the symbols and their costs. The order of the symbols matters,
 * as the encoders refer to many of them by index.
 */
#pragma once

#include "decoders/wma/WmaTables.h"
#include "support/BitWriter.h"

#include <charconv>
#include <cmath>
#include <map>
#include <numbers>

// Code tables of the right shape, made up for the tests: they decode no real file.
namespace wmatest {

// A Huffman code. The cheaper a symbol, the shorter its word.
class Code {
public:
    struct Symbol {
        int cost;
        std::vector<int> values = {};
    };
    Code() = default;
    explicit Code(std::vector<Symbol> symbols) : symbols_(std::move(symbols)), words_(symbols_.size()) {
        std::multimap<std::int64_t, std::vector<int>> trees;
        for (int i = 0; i < std::ssize(symbols_); ++i) {
            const std::int64_t cost = symbols_[i].cost;
            // The weight falls with the cube of the cost: 262145 for a cost of 2, 4097 for 8. The
            // 1 keeps it above 0 for large costs. A cost of 0 must not get here, as it would
            // divide by zero.
            trees.insert({1 + (1 << 21) / (cost * cost * cost), {i}});
            // insert keeps the first of equal values, so among symbols without values the lowest
            // index becomes the escape.
            byValues_.insert({symbols_[i].values, i});
        }
        // The two lightest trees become one until a single tree is left. Words grow from the
        // leaves to the root, so each merge puts its bit in front.
        while (trees.size() > 1) {
            std::pair<std::int64_t, std::vector<int>> both;
            for (const char bit : {'1', '0'}) {
                const auto tree = trees.extract(trees.begin());
                both.first += tree.key();
                for (const int symbol : tree.mapped()) {
                    words_[symbol].insert(0, 1, bit);
                    both.second.push_back(symbol);
                }
            }
            trees.insert(std::move(both));
        }
    }

    void write(BitWriter &bits, int symbol) const {
        for (const char bit : words_.at(symbol))
            bits.write(bit == '1', 1);
    }
    // The symbol of these values, else the escape; false then.
    bool writeValues(BitWriter &bits, const std::vector<int> &values) const {
        const auto found = byValues_.find(values);
        write(bits, found != byValues_.end() ? found->second : byValues_.at({}));
        return found != byValues_.end();
    }
    // Row n after the heading holds the word of symbol n and then its values.
    std::string text(const std::string &name) const {
        std::string rows = '[' + name + "]\n";
        for (std::size_t i = 0; i < words_.size(); ++i) {
            rows += words_[i];
            for (const int value : symbols_[i].values)
                rows += ' ' + std::to_string(value);
            rows += '\n';
        }
        return rows;
    }

private:
    std::vector<Symbol> symbols_;
    std::vector<std::string> words_;
    std::map<std::vector<int>, int> byValues_;
};

// The middle symbol means no change and is the cheapest: of 121 symbols it is 60, so a change of
// -3 is symbol 57.
inline Code differences(int count) {
    std::vector<Code::Symbol> symbols;
    for (int i = 0; i < count; ++i)
        symbols.push_back({2 + std::abs(i - count / 2)});
    return Code(symbols);
}

// Equal costs keep their order. At least count symbols must come in: resize would otherwise add
// some of cost 0, by which Code can't divide.
inline std::vector<Code::Symbol> cheapest(std::vector<Code::Symbol> symbols, std::size_t count) {
    std::ranges::stable_sort(symbols, {}, &Code::Symbol::cost);
    symbols.resize(count);
    return symbols;
}

inline Code runsAndLevels(std::size_t count) {
    // Symbol 0 is the escape and symbol 1 the end. Their cost of 0 sorts them before the pairs,
    // which cost 3 or more; it is raised to 8 afterwards.
    std::vector<Code::Symbol> symbols{{0}, {0}};
    for (int level = 1; level < 200; ++level)
        for (int run = 0; run < 60; ++run)
            symbols.push_back({2 + level * (run + 2) / 2, {run, level}});
    symbols = cheapest(symbols, count);
    symbols[0].cost = symbols[1].cost = 8;
    return Code(symbols);
}

// The digits of i in base magnitudes, lowest first, are the values: with 6 magnitudes and 4
// dimensions, 7 is {1, 1, 0, 0} and costs 3 + 2. Small sums are thus kept: 126 quadruples reach a
// sum of 5, 136 pairs one of 15. The escape comes last.
inline Code vectors(std::size_t count, int dimensions, int magnitudes) {
    std::vector<Code::Symbol> symbols(static_cast<std::size_t>(std::pow(magnitudes, dimensions)), {3});
    for (int i = 0; i < std::ssize(symbols); ++i)
        for (int rest = i; std::ssize(symbols[i].values) < dimensions; rest /= magnitudes)
            symbols[i].cost += symbols[i].values.emplace_back(rest % magnitudes);
    symbols = cheapest(symbols, count - 1);
    symbols.push_back({3});
    return Code(symbols);
}

struct Tables {
    static const Tables &get() {
        static const Tables tables;
        return tables;
    }

    static int lspBits(int row) { return row >= 1 && row <= 7 ? 4 : 3; }
    static double lsp(int row, int index) {
        // The offset in a row runs from 0.7 to below 1.3, so rows don't overlap, and a higher row
        // has lower values whatever the indices.
        return 2 * std::cos(std::numbers::pi * (row + 0.7 + 0.6 * index / (1 << lspBits(row))) / 11);
    }
    // A cosine matrix with orthonormal columns. Column 0 is constant, 0.5 for four channels.
    static double matrix(int channels, int row, int column) {
        return std::sqrt((column == 0 ? 1. : 2.) / channels) *
               std::cos(std::numbers::pi * (row + 0.5) * column / channels);
    }

    // The same in every language, which std::to_string isn't.
    static std::string decimal(double value) {
        char text[32];
        return {text, std::to_chars(text, std::end(text), value).ptr};
    }
    std::string text() const {
        std::string all = "# made up\n\n[lsp]\n";
        const auto addRows = [&](int rows, const auto &columns, const auto &value) {
            for (int row = 0; row < rows; ++row, all += '\n')
                for (int column = 0; column < columns(row); ++column)
                    all += ' ' + decimal(value(row, column));
        };
        addRows(
            10, [](int row) { return 1 << lspBits(row); }, lsp);
        for (const int size : {4, 5, 6}) {
            all += "[pro-matrix-" + std::to_string(size) + "]\n";
            addRows(
                size, [&](int) { return size; },
                [&](int row, int column) { return matrix(size, row, column); });
        }
        all += envelope.text("envelope") + noiseGains.text("noise-gains");
        // Main and side codes alternate, in the order in which WmaEncoder::writeLevels works out
        // its index.
        for (int i = 0; i < 6; ++i)
            all += coefficients[i].text("coefficients-" + std::to_string(i / 2 + 1) + (i % 2 ? "-side" : ""));
        return all + scaleFactors.text("pro-scale-factors") +
               scaleFactorChanges.text("pro-scale-factor-changes") +
               proCoefficients[0].text("pro-coefficients-0") + proCoefficients[1].text("pro-coefficients-1") +
               quadruples.text("pro-quadruples") + pairs.text("pro-pairs") + singles.text("pro-singles");
    }

    Code envelope = differences(121);
    Code noiseGains = differences(37);
    Code coefficients[6] = {runsAndLevels(666),  runsAndLevels(555), runsAndLevels(1336),
                            runsAndLevels(1072), runsAndLevels(476), runsAndLevels(435)};
    Code scaleFactors = differences(121);
    Code scaleFactorChanges = runsAndLevels(120);
    Code proCoefficients[2] = {runsAndLevels(272), runsAndLevels(244)};
    Code quadruples = vectors(127, 4, 6);
    Code pairs = vectors(137, 2, 16);
    Code singles = vectors(101, 1, 100);
};

// As the decoders have them.
inline std::shared_ptr<const WmaTables> parsedTables() {
    static const auto tables = WmaTables::parse(Tables::get().text()).tables;
    return tables;
}

} // namespace wmatest
