/*
 * Reads the decoder's code tables and number tables from a text and checks them as it goes. The
 * text is first split into rows under bracketed names; then each table is fetched by its name,
 * with the number of rows and columns it must have. Problems are thrown as std::invalid_argument
 * from any depth and turned into a message in one place, so a caller gets either complete tables
 * or none.
 */
#include "decoders/wma/WmaTables.h"

#include <charconv>
#include <fstream>
#include <map>
#include <stdexcept>

using namespace decoders::wma;

namespace {

constexpr std::size_t MostFileBytes = 1 << 20;
constexpr std::size_t MostCodeBits = 24;

// What follows the code word in the rows of a table.
struct Columns {
    std::size_t count;
    int most;
    std::size_t firstRow = 0;    // those before it have the code word alone,
    bool endsWithEscape = false; // and so has this one
};
constexpr Columns CodeWordAlone{0, 0};
constexpr Columns RunAndLevel{.count = 2, .most = 8191, .firstRow = 2};
// The last row has the code word alone; all others have their values.
constexpr Columns vectorOf(std::size_t count, int most) {
    return {.count = count, .most = most, .endsWithEscape = true};
}

struct Row {
    int line;
    std::vector<std::string_view> words;

    [[noreturn]] void refuse(const std::string &problem) const {
        throw std::invalid_argument("line " + std::to_string(line) + ": " + problem);
    }
    void expectWords(std::size_t count) const {
        if (words.size() != count)
            refuse("expected " + std::to_string(count) + " values, found " + std::to_string(words.size()));
    }
    template <class Number>
    Number number(std::size_t column, int least, int most) const {
        const auto word = words[column];
        Number value{};
        const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
        // Put as a negated range so that a NaN, which from_chars can read into a double, is
        // refused as well. The whole word must be used up, so 12x is no number.
        if (error != std::errc() || end != word.data() + word.size() || !(value >= least && value <= most))
            refuse("expected a number from " + std::to_string(least) + " to " + std::to_string(most));
        return value;
    }
};

std::vector<std::string_view> wordsOf(std::string_view line) {
    constexpr std::string_view Blanks = " \t\r";
    std::vector<std::string_view> words;
    for (auto at = line.find_first_not_of(Blanks); at != line.npos; at = line.find_first_not_of(Blanks, at)) {
        // At the last word find_first_of gives npos, and substr then takes all that is left. The
        // position therefore moves on by the word's real length.
        words.push_back(line.substr(at, line.find_first_of(Blanks, at) - at));
        at += words.back().size();
    }
    return words;
}

// The rows of the file by the names of their tables. Whatever is wrong throws std::invalid_argument.
class TableFile {
public:
    // Names and words are views into the text, so the text must outlive this object.
    explicit TableFile(std::string_view text) {
        std::vector<Row> *table = nullptr;
        for (int number = 1; !text.empty(); ++number) {
            const auto line = text.substr(0, text.find('\n'));
            // The last line may lack its line break; without the limit, one character too many
            // would be removed.
            text.remove_prefix(std::min(line.size() + 1, text.size()));
            // A # starts a remark that runs to the end of the line. Lines with nothing else are
            // skipped but still counted, so the numbers in messages fit the text.
            Row row{number, wordsOf(line.substr(0, line.find('#')))};
            if (row.words.empty())
                continue;
            if (const auto name = row.words.front(); name.starts_with('[')) {
                if (tables_.contains(name))
                    row.refuse("this table was there before");
                // A std::map doesn't move its entries, so the pointer stays good for the rows that
                // follow.
                table = &tables_[name];
            } else if (table) {
                table->push_back(std::move(row));
            } else {
                row.refuse("expected the name of a table");
            }
        }
    }

    // A row's place in the table, counted from 0, is its symbol, so the order of the rows matters.
    CodeTable code(const std::string &name, std::size_t count, Columns columns) const {
        std::vector<std::uint8_t> lengths;
        std::vector<std::uint32_t> codes;
        std::vector<CodeTable::Values> values(count);
        for (const Row &row : rows(name, count)) {
            const std::size_t symbol = codes.size();
            const bool isAlone = symbol < columns.firstRow || (columns.endsWithEscape && symbol + 1 == count);
            row.expectWords(isAlone ? 1 : 1 + columns.count);
            const auto word = row.words.front();
            if (word.size() > MostCodeBits || word.find_first_not_of("01") != word.npos)
                row.refuse("expected a code word of at most 24 zeros and ones");
            // Kept apart because leading zeros vanish in the number: 0101 becomes 5 with the
            // length 4.
            lengths.push_back(static_cast<std::uint8_t>(word.size()));
            // The result needs no check: the word is known to have 1 to 24 binary digits by now.
            std::from_chars(word.data(), word.data() + word.size(), codes.emplace_back(), 2);
            // In the coefficient tables the run comes first: a row 0101 3 2 makes readLevels pass
            // over 3 lines and set a level of 2.
            for (std::size_t i = 1; i < row.words.size(); ++i)
                values[symbol][i - 1] = static_cast<std::uint16_t>(row.number<int>(i, 0, columns.most));
        }
        // Trouble with the code as a whole has no single line to point to, so the table's name
        // goes in front.
        try {
            return {{lengths, codes}, std::move(values)};
        } catch (const std::invalid_argument &problem) {
            throw std::invalid_argument(name + ": " + problem.what());
        }
    }

    std::vector<std::vector<float>> lspCodebook() const {
        // readLsp derives its field widths from these sizes, 3 bits for 8 and 4 for 16, so they
        // must be powers of two.
        constexpr std::size_t Counts[] = {8, 16, 16, 16, 16, 16, 16, 16, 8, 8};
        std::vector<std::vector<float>> codebook;
        for (const Row &row : rows("[lsp]", std::size(Counts))) {
            const std::size_t count = Counts[codebook.size()];
            appendNumbers(row, count, 2, codebook.emplace_back());
        }
        return codebook;
    }

    std::vector<float> matrix(std::size_t channels) const {
        std::vector<float> values;
        // Row after row: with 4 channels, row 1 starts at value 4.
        for (const Row &row : rows("[pro-matrix-" + std::to_string(channels) + "]", channels))
            appendNumbers(row, channels, 1, values);
        return values;
    }

private:
    // Decoding relies on these counts for its symbols and indices, so both a missing and an extra
    // row are refused.
    const std::vector<Row> &rows(const std::string &name, std::size_t count) const {
        const auto table = tables_.find(name);
        if (table == tables_.end())
            throw std::invalid_argument(name + " is missing");
        if (table->second.size() != count)
            throw std::invalid_argument(name + ": expected " + std::to_string(count) + " rows, found " +
                                        std::to_string(table->second.size()));
        return table->second;
    }

    static void appendNumbers(const Row &row, std::size_t count, int reach, std::vector<float> &values) {
        row.expectWords(count);
        for (std::size_t i = 0; i < count; ++i)
            values.push_back(static_cast<float>(row.number<double>(i, -reach, reach)));
    }

    std::map<std::string_view, std::vector<Row>> tables_;
};

} // namespace

WmaTables::Result WmaTables::parse(std::string_view text) {
    try {
        const TableFile file(text);
        const auto tables = std::make_shared<WmaTables>();
        // These 121 symbols stand for differences from -60 to 60 once readExponents has taken off
        // its 60. In the same way the 37 noise gains are steps from -18 to 18.
        tables->envelope = file.code("[envelope]", 121, CodeWordAlone);
        tables->noiseGains = file.code("[noise-gains]", 37, CodeWordAlone);
        tables->lspCodebook = file.lspCodebook();
        // Plain and side tables take turns, since readSpectra looks up 2 * coefficientPair, plus 1
        // for the side.
        tables->coefficients[0] = file.code("[coefficients-1]", 666, RunAndLevel);
        tables->coefficients[1] = file.code("[coefficients-1-side]", 555, RunAndLevel);
        tables->coefficients[2] = file.code("[coefficients-2]", 1336, RunAndLevel);
        tables->coefficients[3] = file.code("[coefficients-2-side]", 1072, RunAndLevel);
        tables->coefficients[4] = file.code("[coefficients-3]", 476, RunAndLevel);
        tables->coefficients[5] = file.code("[coefficients-3-side]", 435, RunAndLevel);
        tables->scaleFactors = file.code("[pro-scale-factors]", 121, CodeWordAlone);
        tables->scaleFactorChanges = file.code("[pro-scale-factor-changes]", 120, RunAndLevel);
        tables->proCoefficients[0] = file.code("[pro-coefficients-0]", 272, RunAndLevel);
        tables->proCoefficients[1] = file.code("[pro-coefficients-1]", 244, RunAndLevel);
        tables->quadruples = file.code("[pro-quadruples]", 127, vectorOf(4, 15));
        tables->pairs = file.code("[pro-pairs]", 137, vectorOf(2, 15));
        tables->singles = file.code("[pro-singles]", 101, vectorOf(1, 99));
        tables->matrices = {file.matrix(4), file.matrix(5), file.matrix(6)};
        return {tables};
    } catch (const std::invalid_argument &problem) {
        return {nullptr, problem.what()};
    }
}

WmaTables::Result WmaTables::read(const std::string &path) {
    std::ifstream file(path, std::ios::binary);
    // One byte more than allowed: a file of the greatest size still meets its end in this read,
    // while a longer one fills the buffer without doing so. A file that didn't open doesn't meet
    // its end either, but leaves the stream failed, which tells the two messages apart.
    std::string text(MostFileBytes + 1, '\0');
    file.read(text.data(), std::ssize(text));
    if (!file.eof())
        return {nullptr, file ? "the file is too large" : "the file can't be read"};
    // Cuts off the zeros that the read left untouched; parse would take them for text.
    text.resize(static_cast<std::size_t>(file.gcount()));
    return parse(text);
}
