#pragma once

#include <vector>

namespace decoders {

// The DCT-IV behind the MDCT and QMF filter banks, computed by an FFT:
// X[k] = scale * sum of x[n] cos(pi / size (n + 1/2)(k + 1/2)).
class Dct4 {
public:
    // A power of two from 32 on.
    explicit Dct4(int size, float scale = 1);
    // Input and output may be the same.
    void transform(const float *input, float *output) noexcept;

private:
    // Real and imaginary parts in separate arrays, for SIMD.
    struct Complex {
        explicit Complex(int size) : real(size), imaginary(size) {}
        std::vector<float> real, imaginary;
    };
    void fourier() noexcept;

    int half_;
    Complex before_, after_; // twiddle factors before and after the half-size FFT
    Complex twiddles_;       // for each pass the first, second and third powers
    Complex data_, work_;
};

} // namespace decoders
