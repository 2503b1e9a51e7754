/*
 * Computes a scaled DCT-IV of N = size numbers, output[k] = scale * sum of input[n] * cos(pi / N *
 * (n + 1/2) * (k + 1/2)), by way of a complex Fourier transform of half the length. transform
 * packs the input into N / 2 complex numbers and rotates them, fourier works on them in data_ with
 * work_ as its second buffer, and another rotation yields the output. The constructor prepares the
 * tables. The buffers belong to the object, so two threads must not use one object at the same
 * time.
 */
#include "decoders/Dct4.h"

#include "decoders/Float4.h"

#include <cmath>
#include <numbers>
#include <utility>

namespace decoders {

namespace {

Float4 reversed(Float4 values) noexcept {
    return __builtin_shufflevector(values, values, 3, 2, 1, 0);
}
// a0 b0 a1 b1 and so on, eight numbers.
void storeInTurns(float *to, Float4 a, Float4 b) noexcept {
    store(to, __builtin_shufflevector(a, b, 0, 4, 1, 5));
    store(to + 4, __builtin_shufflevector(a, b, 2, 6, 3, 7));
}

struct FourComplex {
    Float4 real, imaginary;

    FourComplex operator+(const FourComplex &other) const noexcept {
        return {real + other.real, imaginary + other.imaginary};
    }
    FourComplex operator-(const FourComplex &other) const noexcept {
        return {real - other.real, imaginary - other.imaginary};
    }
    FourComplex operator*(const FourComplex &other) const noexcept {
        return {real * other.real - imaginary * other.imaginary,
                real * other.imaginary + imaginary * other.real};
    }
    // (x + iy) * -i = y - ix, so this turn takes a swap and a sign but no multiplication.
    [[nodiscard]] FourComplex timesMinusI() const noexcept { return {imaginary, -real}; }
};

// The results of a four-point Fourier transform in order of frequency. With b = 1 and the others 0
// they are 1, -i, -1 and i.
struct Butterfly {
    FourComplex sum, first, second, third;
};
Butterfly butterfly(const FourComplex &a, const FourComplex &b, const FourComplex &c,
                    const FourComplex &d) noexcept {
    const auto even = a + c;
    const auto odd = b + d;
    const auto evenDifference = a - c;
    const auto oddDifference = (b - d).timesMinusI();
    return {even + odd, evenDifference + oddDifference, even - odd, evenDifference - oddDifference};
}

// A 4 x 4 transpose, stored row after row.
void storeTransposed(float *to, Float4 a, Float4 b, Float4 c, Float4 d) noexcept {
    transpose(a, b, c, d);
    store(to, a);
    store(to + 4, b);
    store(to + 8, c);
    store(to + 12, d);
}

} // namespace

// The size has to be a power of two, 32 or more: the first pass of fourier goes through half_ / 4
// indices in fours, and the later ones divide by four until 2 or 1 is left.
Dct4::Dct4(int size, float scale)
    : half_(size / 2), before_(half_), after_(half_), twiddles_(half_), data_(half_), work_(half_) {
    constexpr double Pi = std::numbers::pi;
    const auto set = [](Complex &numbers, int at, double length, double angle) {
        numbers.real[at] = static_cast<float>(length * std::cos(angle));
        numbers.imaginary[at] = static_cast<float>(length * std::sin(angle));
    };
    for (int i = 0; i < half_; ++i) {
        // This is -pi * (i + 1/8) / size. The eighths of both tables add up to the quarter that a
        // DCT-IV needs, so one angle serves for both. The scale goes into the first table alone
        // and so costs no step of its own.
        const double angle = -Pi * (8 * i + 1) / (8 * size);
        set(before_, i, scale, angle);
        set(after_, i, 1, angle);
    }
    int at = 0;
    // For each radix-4 pass, the first, second and third powers of its roots stand in three runs
    // of length / 4. A half_ of 16 gives 12 + 3 = 15 numbers, and the total stays below half_ for
    // larger sizes too.
    for (int length = half_; length >= 4; length /= 4) {
        for (int power = 1; power < 4; ++power)
            for (int i = 0; i < length / 4; ++i)
                set(twiddles_, at++, 1, -2 * Pi * power * i / length);
    }
}

// Reads all of the input before writing any output, so both may be the same array.
void Dct4::transform(const float *input, float *output) noexcept {
    const auto at = [](const Complex &numbers, int index) -> FourComplex {
        return {loadFloat4(&numbers.real[index]), loadFloat4(&numbers.imaginary[index])};
    };
    const int size = 2 * half_;
    for (int i = 0; i < half_; i += 4) {
        const Float4 even =
            __builtin_shufflevector(loadFloat4(input + 2 * i), loadFloat4(input + 2 * i + 4), 0, 2, 4, 6);
        // Complex number n pairs input[2n] with input[size - 1 - 2n]. For size 32 and i = 0,
        // inputs 0, 2, 4, 6 meet 31, 29, 27, 25.
        const float *mirrored = input + size - 2 * i - 8;
        const Float4 odd =
            __builtin_shufflevector(loadFloat4(mirrored), loadFloat4(mirrored + 4), 7, 5, 3, 1);
        const auto rotated = FourComplex{even, odd} * at(before_, i);
        store(&data_.real[i], rotated.real);
        store(&data_.imaginary[i], rotated.imaginary);
    }
    fourier();
    for (int i = 0; i < half_ / 2; i += 4) {
        // Result n gives output[2n] from its real part and output[size - 1 - 2n] from its negated
        // imaginary part. The odd places at one end thus need results from the other end, so both
        // ends are done together: for size 32, i = 0 fills outputs 0 to 7 and 24 to 31.
        const int mirrored = half_ - 4 - i;
        const auto low = at(data_, i) * at(after_, i);
        const auto high = at(data_, mirrored) * at(after_, mirrored);
        storeInTurns(output + 2 * i, low.real, -reversed(high.imaginary));
        storeInTurns(output + 2 * mirrored, high.real, -reversed(low.imaginary));
    }
}

// A Stockham FFT: radix-4 passes, then one of radix 2 if a factor of two is left. Each pass sorts its
// results, so no bit reversal is needed.
void Dct4::fourier() noexcept {
    const int quarter = half_ / 4;
    const auto at = [](const Complex &numbers, int index) -> FourComplex {
        return {loadFloat4(&numbers.real[index]), loadFloat4(&numbers.imaginary[index])};
    };
    const auto inputs = [&](int index) {
        return butterfly(at(data_, index), at(data_, index + quarter), at(data_, index + 2 * quarter),
                         at(data_, index + 3 * quarter));
    };

    // In the first pass the four results of one butterfly belong side by side, but a vector holds
    // the same result of four butterflies, hence the transpose on storing.
    for (int i = 0; i < quarter; i += 4) {
        const auto result = inputs(i);
        const auto first = result.first * at(twiddles_, i);
        const auto second = result.second * at(twiddles_, quarter + i);
        const auto third = result.third * at(twiddles_, 2 * quarter + i);
        storeTransposed(&work_.real[4 * i], result.sum.real, first.real, second.real, third.real);
        storeTransposed(&work_.imaginary[4 * i], result.sum.imaginary, first.imaginary, second.imaginary,
                        third.imaginary);
    }
    // Each pass ends with such a swap, so the newest numbers are in data_ for the next pass and
    // for transform, however many passes run.
    std::swap(data_, work_);

    int length = quarter; // of the transforms that are left,
    int neighbours = 4;   // each having its numbers this far apart
    // Steps over the table entries that the first pass has used.
    int twiddle = 3 * quarter;
    for (; length >= 4; length /= 4, neighbours *= 4) {
        const int count = length / 4;
        for (int i = 0; i < count; ++i, ++twiddle) {
            const auto power = [&](int number) -> FourComplex {
                const int index = twiddle + number * count;
                // Here neighbours is at least 4, so four adjacent numbers share a twiddle and one
                // value is spread over the whole vector.
                return {Float4{} + twiddles_.real[index], Float4{} + twiddles_.imaginary[index]};
            };
            const FourComplex twiddles[] = {power(0), power(1), power(2)};
            for (int j = 0; j < neighbours; j += 4) {
                const auto result = inputs(neighbours * i + j);
                const auto put = [&](int place, const FourComplex &values) {
                    const int index = neighbours * (4 * i + place) + j;
                    store(&work_.real[index], values.real);
                    store(&work_.imaginary[index], values.imaginary);
                };
                put(0, result.sum);
                put(1, result.first * twiddles[0]);
                put(2, result.second * twiddles[1]);
                put(3, result.third * twiddles[2]);
            }
        }
        // The loop has moved past the run of first powers; this steps over the second and third,
        // to where the next pass begins.
        twiddle += 2 * count;
        std::swap(data_, work_);
    }
    // Two are left when half_ is an odd power of two, such as 32 = 4 * 4 * 2. The only twiddle of
    // this pass is 1, so it needs no multiplication.
    if (length == 2) {
        for (int i = 0; i < half_ / 2; i += 4) {
            const auto a = at(data_, i);
            const auto b = at(data_, i + half_ / 2);
            const auto sum = a + b, difference = a - b;
            store(&work_.real[i], sum.real);
            store(&work_.imaginary[i], sum.imaginary);
            store(&work_.real[i + half_ / 2], difference.real);
            store(&work_.imaginary[i + half_ / 2], difference.imaginary);
        }
        std::swap(data_, work_);
    }
}

} // namespace decoders
