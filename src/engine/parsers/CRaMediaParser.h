#pragma once

#include "engine/parsers/IRaMediaParser.h"
#include "engine/readers/IRaDataReader.h"

#include <algorithm>
#include <span>

// What the parsers of files share: the reader, and where the sound lies in the source.
class CRaMediaParser : public IRaMediaParser {
public:
    explicit CRaMediaParser(IRaDataReader &dataReader) : reader_(dataReader) {}

protected:
    static constexpr std::int64_t MostSampleRate = 768'000; // a higher one is a mistake

    // Reads sound only: nothing beyond the end of the data.
    [[nodiscard]] std::int64_t ReadData(std::span<std::uint8_t> destination, std::int64_t position) {
        if (position >= dataEnd_)
            return 0;
        const auto length = std::min<std::int64_t>(std::ssize(destination), dataEnd_ - position);
        return reader_.Read(destination.first(static_cast<std::size_t>(length)), position);
    }

    IRaDataReader &reader_;
    std::int64_t dataBegin_ = 0;
    std::int64_t dataEnd_ = 0;
};
