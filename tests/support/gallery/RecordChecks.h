// What the tests of the editors of records do alike: checking an edit, and feeding them rubbish.
#pragma once

#include "Platform/AM_Input.h"
#include "support/gallery/GalleryRig.h"

#include <bit>
#include <gmock/gmock.h>
#include <limits>
#include <random>

extern const GalleryFamily multiStageFamily;
extern const GalleryFamily multipointFamily;
extern const GalleryFamily stepFamily;
extern const GalleryFamily segmentFamily;

// Expects that the edit changes the parameter, in one undo step, and leaves nothing unpainted. The
// parameter then holds the edit's result.
inline void expectOneEdit(GalleryRig& rig, std::string_view parameter,
                          const std::function<void()>& edit) {
    const std::vector<std::byte> before = rig.getBytes(parameter);
    edit();
    const std::vector<std::byte> after = rig.getBytes(parameter);
    EXPECT_TRUE(after != before) << "nothing has changed";
    EXPECT_TRUE(rig.isPictureCurrent());
    rig.undo();
    EXPECT_TRUE(rig.getBytes(parameter) == before) << "one undo doesn't restore it";
    rig.redo();
    EXPECT_TRUE(rig.getBytes(parameter) == after);
    rig.tick();
}

// Expects that the state holds the parameter's bytes, and that loading it shows them again.
inline void expectStateKeeps(GalleryRig& rig, std::string_view parameter) {
    const std::vector<std::byte> bytes = rig.getBytes(parameter);
    const std::string state = rig.getState();
    rig.wait(1000);
    const std::vector<AM_Pixel> picture = rig.snapshot();
    rig.setBytes(parameter, std::vector<std::byte>(bytes.size()));
    rig.wait(1000);
    EXPECT_TRUE(rig.snapshot() != picture);
    rig.setState(state);
    rig.wait(1000);
    EXPECT_TRUE(rig.getBytes(parameter) == bytes);
    EXPECT_TRUE(rig.snapshot() == picture);
}

// Fills the parameter with absurd counts and numbers, also in mid-drag, and works the control all
// over. The check follows each round.
inline void feedRubbish(GalleryRig& rig, std::string_view parameter, const char* control,
                        const std::function<void()>& check) {
    using Limits = std::numeric_limits<float>;
    const int32_t words[] = {-5,
                             33,
                             1000000000,
                             0,
                             std::bit_cast<int32_t>(Limits::quiet_NaN()),
                             std::bit_cast<int32_t>(-Limits::infinity()),
                             std::bit_cast<int32_t>(Limits::max()),
                             std::bit_cast<int32_t>(0.5f)};
    const AM_Rect bounds = rig.control(control).getBounds();
    std::mt19937 random(1);
    const auto anywhere = [&] {
        return bounds.position() + vec2{bounds.width * static_cast<float>(random() % 100) / 100,
                                        bounds.height * static_cast<float>(random() % 100) / 100};
    };
    std::vector<int32_t> rubbish(rig.getBytes(parameter).size() / sizeof(int32_t));
    for (std::size_t round = 0; round < std::size(words) + 2; ++round) {
        for (int32_t& word : rubbish)
            word = words[round < std::size(words) ? round : random() % std::size(words)];
        rig.press(anywhere());
        rig.setBytes(parameter, std::as_bytes(std::span(rubbish)));
        rig.moveTo(anywhere());
        rig.release();
        for (unsigned modifiers = 0; modifiers < 16; ++modifiers) {
            rig.press(anywhere(), modifiers);
            rig.moveTo(modifiers % 3 ? anywhere() : vec2{1190, 710});
            rig.release();
        }
        rig.doubleClick(anywhere());
        rig.wheel(anywhere(), 1);
        check();
    }
}
