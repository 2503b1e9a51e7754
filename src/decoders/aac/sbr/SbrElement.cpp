#include "decoders/aac/sbr/SbrElement.h"

namespace decoders::aac {

struct SbrElement::State {};

SbrElement::SbrElement() = default;
SbrElement::~SbrElement() = default;

std::unique_ptr<SbrElement> SbrElement::create(int /*coreSampleRate*/) {
    return nullptr;
}

int SbrElement::process(const SbrFrame & /*frame*/) {
    return 0;
}

void SbrElement::reset() {}

} // namespace decoders::aac
