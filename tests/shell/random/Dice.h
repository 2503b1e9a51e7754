/*
 * Draws numbers, choices and weighted choices from one seeded engine. The standard fixes the
 * engine's sequence but not that of its distributions, so none are used here. Each draw advances
 * the engine, so a changed order of calls changes all later throws.
 */
#pragma once

#include <initializer_list>
#include <iterator>
#include <random>

// The same throws for one seed, with any standard library.
class Dice {
public:
    explicit Dice(unsigned seed) : engine_(seed) {}

    int below(std::integral auto count) { return static_cast<int>(engine_() % static_cast<unsigned>(count)); }
    bool oneIn(int count) { return below(count) == 0; }
    double between(double low, double high) { return low + (high - low) * below(1 << 20) / (1 << 20); }

    template <class Choices>
    auto pick(const Choices &choices) {
        return *std::next(std::begin(choices), below(std::size(choices)));
    }
    template <class Choice>
    Choice pick(std::initializer_list<Choice> choices) {
        return choices.begin()[below(choices.size())];
    }
    // By their member "weight".
    template <class Choices>
    const auto &pickWeighted(const Choices &choices) {
        double sum = 0;
        for (const auto &choice : choices)
            sum += choice.weight;
        // Weights 1 and 3 with 2 drawn: 2 - 1 = 1 passes the first, 1 - 3 < 0 takes the second.
        double left = between(0, sum);
        for (const auto &choice : choices)
            if ((left -= choice.weight) < 0)
                return choice;
        return *std::begin(choices);
    }

private:
    std::mt19937 engine_;
};
