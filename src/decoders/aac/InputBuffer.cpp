#include "decoders/aac/InputBuffer.h"

#include <algorithm>

namespace decoders::aac {

void InputBuffer::setBlock(std::span<const std::uint8_t> block) {
    m_earlier = m_isKept ? m_copy.size() : 0;
    m_cursor = 0;
    m_bytes = block;
    if (m_earlier > 0) {
        m_copy.insert(m_copy.end(), block.begin(), block.end());
        m_bytes = m_copy;
    }
    m_blockSize = block.size();
    m_isKept = false;
}

void InputBuffer::advance(std::size_t count) noexcept {
    m_cursor = std::min(m_cursor + count, m_bytes.size());
    m_isKept = false;
}

void InputBuffer::keepRest() {
    if (m_isKept)
        return;
    m_copy = std::vector(m_bytes.begin() + static_cast<std::ptrdiff_t>(m_cursor), m_bytes.end());
    m_bytes = m_copy;
    m_cursor = 0;
    m_earlier = m_copy.size();
    m_isKept = true;
}

bool InputBuffer::dropEarlierBytes() noexcept {
    if (!hasEarlierBytes())
        return false;
    m_cursor = m_earlier;
    return true;
}

void InputBuffer::clear() noexcept {
    m_bytes = {};
    m_cursor = m_earlier = m_blockSize = 0;
    m_isKept = false;
}

int InputBuffer::position() const noexcept {
    return static_cast<int>(m_isKept ? m_blockSize : std::max(m_cursor, m_earlier) - m_earlier);
}

} // namespace decoders::aac
