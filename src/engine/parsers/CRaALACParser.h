#pragma once

#include "engine/parsers/CRaTableParser.h"

// Apple Lossless in a Core Audio file.
class CRaALACParser final : public CRaTableParser {
public:
    using CRaTableParser::CRaTableParser;
    [[nodiscard]] RaResult Parse(RaMediaInfo &info) override;

private:
    [[nodiscard]] bool parseDescription(std::span<const std::uint8_t> description);
    void parsePackets(std::span<const std::uint8_t> sizes);

    int channels_ = 0;
};
