#pragma once

#include "foundation/statistics/collectors/SingleStatCollector.h"

namespace RecongnizeSongsStatCollector {

constexpr SingleStatCollector::Page collectIssueAsShowRecognizeSongsPage{"recognize", "recognizer-button"};
constexpr SingleStatCollector::Page collectIssueAsStartRecognizeSongs{"recognize", "recognizer-again"};

} // namespace RecongnizeSongsStatCollector
