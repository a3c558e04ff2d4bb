// Texts as a crash, a full disk or a curious user leaves them.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <random>
#include <string>

// How many a test shall try: VANTOR_DAMAGED_STATES asks for more.
inline int countDamagedTexts() {
    const char* const wish = std::getenv("VANTOR_DAMAGED_STATES");
    return wish ? std::atoi(wish) : 200;
}

// Bytes are changed, cut out, cut off or repeated elsewhere.
inline std::string damage(std::string text, std::minstd_rand& random) {
    for (int changes = 1 + static_cast<int>(random() % 20); changes > 0; --changes) {
        const size_t place = random() % text.size();
        switch (random() % 4) {
            case 0:
                text[place] = static_cast<char>(random());
                break;
            case 1:
                text.resize(std::max<size_t>(place, 1));
                break;
            case 2:
                text.erase(place, random() % 64);
                break;
            default:
                text.insert(place, text, random() % text.size(), random() % 256);
                break;
        }
        text += ' ';
    }
    return text;
}
