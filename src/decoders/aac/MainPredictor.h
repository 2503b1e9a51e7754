#pragma once

#include "decoders/aac/FilterBank.h"
#include "decoders/aac/RawFrame.h"

namespace decoders::aac {

// The Main profile's prediction of each spectral line from the two frames before, by a lattice filter that
// adapts itself. It has to follow every frame, also those that make no use of it.
class MainPredictor {
public:
    MainPredictor() noexcept;
    void process(const ChannelStream &channel, const RateTables &rate, Samples &spectrum) noexcept;

private:
    void reset(int first, int end, int step = 1) noexcept;

    Samples m_value0{}, m_value1{};             // The lines before, as the two stages see them.
    Samples m_correlation0{}, m_correlation1{}; // With the line that follows.
    Samples m_energy0, m_energy1;
};

} // namespace decoders::aac
