// Chance for the tests that work at random. VANTOR_RANDOM_SEED changes every throw.
#pragma once

#include <cstdlib>
#include <iterator>
#include <random>

inline int numberFromEnvironment(const char* name, int usually) {
    const char* text = std::getenv(name);
    return text ? std::atoi(text) : usually;
}

// For one thread. The same number gives the same throws.
class Dice {
public:
    explicit Dice(int number) {
        std::seed_seq seed{numberFromEnvironment("VANTOR_RANDOM_SEED", 0), number};
        random_.seed(seed);
    }

    int below(size_t limit) { return static_cast<int>(random_() % limit); }
    bool oneIn(int cases) { return below(cases) == 0; }
    // From 0 up to 1.
    float share() { return static_cast<float>(below(grain)) / grain; }
    template <typename Choices>
    auto pick(const Choices& choices) {
        return *std::next(std::begin(choices), below(std::size(choices)));
    }
    // Others, for another thread.
    Dice split() { return Dice(below(grain)); }

private:
    static constexpr int grain = 1 << 20;

    std::mt19937 random_;
};
