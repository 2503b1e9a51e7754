#pragma once

// Sine and cosine for tables that the compiler computes.
namespace decoders {

constexpr double Pi = 3.14159265358979323846;

constexpr double cosine(double angle) {
    // Brought into the first quarter turn, where the series needs few terms.
    const auto turns = static_cast<long long>(angle / (2 * Pi));
    angle -= static_cast<double>(turns) * 2 * Pi;
    if (angle < 0)
        angle = -angle;
    if (angle > Pi)
        angle = 2 * Pi - angle;
    const bool second = angle > Pi / 2;
    if (second)
        angle = Pi - angle;
    double sum = 0, term = 1;
    for (int i = 1; i < 24; i += 2) {
        sum += term;
        term *= -angle * angle / (i * (i + 1));
    }
    return second ? -sum : sum;
}
constexpr double sine(double angle) {
    return cosine(angle - Pi / 2);
}

} // namespace decoders
