#pragma once

#include "engine/parsers/CRaTableParser.h"

struct ApeStreamInfo;

// APE files from version 3.97 on.
class CRaAPEParser final : public CRaTableParser {
public:
    using CRaTableParser::CRaTableParser;
    [[nodiscard]] RaResult Parse(RaMediaInfo &info) override;

private:
    // Offsets from the signature.
    struct Layout {
        std::int64_t seekTable = 0;
        std::int64_t end = 0; // of the last frame; 0: the file's
    };
    [[nodiscard]] Layout parseHeader(ApeStreamInfo &stream);
    [[nodiscard]] Layout parseOldHeader(ApeStreamInfo &stream);
    [[nodiscard]] RaResult parseSeekTable(std::int64_t position, std::size_t frameCount);

    std::int64_t signature_ = 0; // where the APE file itself begins, behind the tags
};
