#pragma once

#include "engine/parsers/AdtsHeader.h"
#include "engine/parsers/CRaScanningParser.h"

// AAC in ADTS frames.
class CRaAACParser final : public CRaScanningParser<engine::AdtsHeader> {
public:
    using CRaScanningParser::CRaScanningParser;
    [[nodiscard]] RaResult Parse(RaMediaInfo &info) override;

private:
    [[nodiscard]] std::int64_t warmUpFrames() const override;
};
