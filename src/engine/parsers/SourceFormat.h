#pragma once

#include "engine/readers/IRaDataReader.h"

#include <string>

namespace engine {

// The container formats that can be told apart; not all of them have a parser, and the others never had one.
enum class SourceFormat { Unknown, Aac, Aiff, Alac, Amr, Ape, Flac, Mp4, Midi, Mp3, Ogg, Wav, Wma, Other };

// By the first bytes behind the tags, else by the name's extension. What nobody knows is tried as MP3.
[[nodiscard]] SourceFormat FormatOf(IRaDataReader &reader, const std::string &source);

// Can be played while the rest is still being downloaded.
[[nodiscard]] bool canBeStreamed(SourceFormat format);

} // namespace engine
