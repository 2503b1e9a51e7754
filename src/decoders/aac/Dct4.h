#pragma once

#include <vector>

namespace decoders::aac {

// The cosine transform behind the filter banks: X[k] = scale * sum of x[n] cos(pi / size (n + 1/2)(k + 1/2)).
class Dct4 {
public:
    // A power of two from 32 on.
    explicit Dct4(int size, float scale = 1);
    // Input and output may be the same.
    void transform(const float *input, float *output) noexcept;

private:
    // Complex numbers as two rows, so that four can be worked on at once.
    struct Complex {
        explicit Complex(int size) : real(size), imaginary(size) {}
        std::vector<float> real, imaginary;
    };
    void fourier() noexcept;

    int half_;
    Complex before_, after_; // rotations on both sides of the complex transform of half the size
    Complex twiddles_;       // for each pass the first, second and third powers
    Complex data_, work_;
};

} // namespace decoders::aac
