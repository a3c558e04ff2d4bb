// PNG files decoded, shared, scaled and turned, and strips of frames.
#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/graphics/AM_AGG_Graphic.h"
#include "AM_View/graphics/AM_MultiFrameGraphic.h"
#include "support/PeakMemory.h"
#include "support/TestFiles.h"
#include "support/TestFolder.h"
#include "support/TraceText.h"
#include "support/editor/Picture.h"
#include "support/editor/SkinOwner.h"

#include <gmock/gmock.h>
#include <png.h>

namespace Bitmaps_test {

using Path = std::filesystem::path;

// 20 x 20: red above, blue in the lower left quarter, and the rest transparent.
Path writeFlag(const std::string& name = "flag.png") {
    // What isn't filled stays transparent. Of the 400 pixels 300 are covered, a figure on which
    // the areas in the tests below rest.
    AM_AGG_Context context(20, 20);
    context.setColourRGBA(0xFF0000FF);
    context.fillRect({0, 0, 20, 10});
    context.setColourRGBA(0x000080FF);
    context.fillRect({0, 10, 10, 10});
    writePng(context, testFolder() / name);
    return testFolder() / name;
}

// One pixel, from the bytes of its row.
Path writePixel(int colourType, int depth, std::vector<png_byte> row) {
    // Colour type and depth make the name unique, so the files of one test don't overwrite each
    // other.
    const Path path = testFolder() / ("pixel" + std::to_string(colourType * 100 + depth) + ".png");
    std::FILE* file = std::fopen(path.c_str(), "wb");
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_init_io(png, file);
    png_set_IHDR(png, info, 1, 1, depth, colourType, PNG_INTERLACE_ADAM7, 0, 0);
    // The second palette entry is half transparent, so a decoder that ignores the separate table
    // of alphas gives a wrong pixel.
    if (colourType == PNG_COLOR_TYPE_PALETTE) {
        const png_color palette[] = {{0, 0, 0}, {0x10, 0x20, 0x30}};
        const png_byte alphas[] = {0, 0x80};
        png_set_PLTE(png, info, palette, 2);
        png_set_tRNS(png, info, alphas, 2, nullptr);
    }
    png_bytep rows = row.data();
    // libpng keeps this pointer and reads the row only in png_write_png(), so both row and rows
    // must live until then.
    png_set_rows(png, info, &rows);
    png_write_png(png, info, 0, nullptr);
    png_destroy_write_struct(&png, &info);
    std::fclose(file);
    return path;
}

// Announces 64 million pixels and holds none.
Path writeEmptyGiant() {
    constexpr int side = 8192;
    const Path path = testFolder() / "giant.png";
    std::FILE* file = std::fopen(path.c_str(), "wb");
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_init_io(png, file);
    png_set_IHDR(png, info, side, side, 8, PNG_COLOR_TYPE_RGBA, PNG_INTERLACE_NONE, 0, 0);
    png_write_info(png, info);
    // An empty data chunk follows the header, and the file stops without an end chunk. A decoder
    // that trusts the announced size would reserve 8192 x 8192 x 4 bytes, 256 MB, for it.
    png_write_chunk(png, reinterpret_cast<png_const_bytep>("IDAT"), nullptr, 0);
    png_destroy_write_struct(&png, &info);
    std::fclose(file);
    return path;
}

TEST(Bitmap, HostileDepthsAndColourTypesBecomeEightBitPixels) {
    // Pixels are expected as alpha, red, green, blue from the top byte down. Of 16 bits the upper
    // eight count, the single grey bit becomes white, and the upper half of 0x10 picks palette
    // entry 1.
    const std::pair<Path, AM_Pixel> cases[] = {
        {writePixel(PNG_COLOR_TYPE_RGB, 8, {1, 2, 3}), 0xFF010203},
        {writePixel(PNG_COLOR_TYPE_RGBA, 16, {0x10, 0, 0x20, 0, 0x30, 0, 0x40, 0}), 0x40102030},
        {writePixel(PNG_COLOR_TYPE_GRAY, 1, {0x80}), 0xFFFFFFFF},
        {writePixel(PNG_COLOR_TYPE_GRAY_ALPHA, 8, {0x50, 0x60}), 0x60505050},
        {writePixel(PNG_COLOR_TYPE_PALETTE, 4, {0x10}), 0x80102030},
    };
    for (const auto& [file, pixel] : cases) {
        AM_AGG_Graphic graphic(nullptr, file, 0);
        ASSERT_TRUE(graphic.loadImage()) << file;
        EXPECT_THAT(graphic.getPixelMap()->pixels, testing::ElementsAre(pixel)) << file;
        EXPECT_EQ(graphic.hasAlpha(), pixel >> 24 != 0xFF);
    }
}

TEST(Bitmap, DamagedAndMissingFilesAreTracedOnceAndDrawNothing) {
    // The first 70 bytes include the whole header, so reading begins well and fails later.
    std::filesystem::resize_file(writeFlag("cut.png"), 70);
    // The last name stands for the folder itself, which exists but holds no picture.
    for (const char* name : {"cut.png", "missing.png", "."}) {
        TraceText trace;
        AM_AGG_Graphic graphic(nullptr, testFolder() / name, 0);
        // Without a picture the width is 256, so a layout still gets a usable size. Asking for it
        // is what makes the graphic try its file.
        EXPECT_EQ(graphic.getWidth(), 256);
        EXPECT_THAT(trace.take(), testing::HasSubstr(name));

        AM_AGG_Context context(20, 20);
        graphic.drawScaled(context, {0, 0, 20, 20});
        graphic.paint(context, {0, 0, 20, 20}, {.opacity = 0.5f});
        EXPECT_EQ(coveredArea(context), 0);
        // take() has emptied the trace, so this shows that drawing doesn't report the same failure
        // again.
        EXPECT_EQ(trace.take(), "");
    }
}

TEST(Bitmap, HostileLengthsTakeNoMemory) {
    const PeakMemory giant;
    EXPECT_FALSE(AM_AGG_Graphic(nullptr, writeEmptyGiant(), 0).loadImage());
    EXPECT_LT(giant.grownMegabytes(), 40);

    // Eight bytes of signature and 25 of the IHDR chunk: length, type, 13 bytes of data and a
    // checksum.
    constexpr std::size_t headerSize = 33;
    const std::string header = readText(writeFlag()).substr(0, headerSize);
    for (const char* chunk :
         {"eXIf", "iCCP", "tEXt", "zTXt", "iTXt", "sPLT", "pCAL", "sCAL", "tRNS", "IDAT", "abCd"}) {
        const Path file = testFolder() / (std::string(chunk) + ".png");
        // The chunk claims 2147483647 bytes, the longest that PNG permits, and two follow. Memory
        // must not be reserved by the claim, whichever kind of chunk makes it.
        writeText(file, header + "\x7F\xFF\xFF\xFF" + chunk + "ab");
        const PeakMemory memory;
        EXPECT_FALSE(AM_AGG_Graphic(nullptr, file, 0).loadImage());
        EXPECT_LT(memory.grownMegabytes(), 40) << chunk;
    }
}

TEST(Bitmap, SharesItsPixelsUntilItsGammaChanges) {
    SkinOwner skin;
    const Path file = writeFlag();
    auto& graphic = skin.keep(std::make_unique<AM_AGG_Graphic>(&skin, file, 0));
    auto other = std::make_unique<AM_AGG_Graphic>(nullptr, file, 0);
    EXPECT_STREQ(graphic.getName(), "flag");
    // Comparing pointers shows that both graphics hold the same pixels and not merely equal ones,
    // though only one of them has an owner.
    EXPECT_EQ(graphic.getPixelMap(), other->getPixelMap());

    skin.gammaIndex = 4;
    EXPECT_TRUE(graphic.invalidate());
    EXPECT_EQ(skin.graphicChanges, 1);
    // Row 15 begins in the blue part, whose 128 becomes about 115 with the new gamma.
    EXPECT_NEAR(graphic.getPixelMap()->row(15)[0] & 0xFF, 255 * std::pow(128 / 255.0, 2.2 / 1.9),
                1);
    // The other graphic still sees the untouched pixels, so the change must have been made in a
    // map of its own.
    EXPECT_EQ(other->getPixelMap()->row(15)[0], 0xFF000080);
    other.reset();
    // With its last user gone the map is gone too: the cache finds maps but doesn't keep them
    // alive.
    EXPECT_EQ(AM_PixelMapCache::find({file}), nullptr);
}

TEST(Bitmap, IsFoundByItsFileFromAnEarlierSibling) {
    SkinOwner skin;
    auto& first = skin.keep(std::make_unique<AM_AGG_Graphic>(&skin, writeFlag("a.png"), 0));
    auto& second = skin.keep(std::make_unique<AM_AGG_Graphic>(&skin, writeFlag("b.png"), 0));
    EXPECT_EQ(first.findByFileName(second.getFileName()), &second);
    EXPECT_EQ(first.findByFileName("c.png"), nullptr);
}

TEST(Bitmap, UsedOnesAskTheLoaderTenAtATime) {
    SkinOwner skin;
    std::vector<AM_AGG_Graphic*> graphics;
    for (int i = 0; i < 13; ++i) {
        // The second file doesn't exist and the first graphic isn't acquired. So 12 graphics ask,
        // in portions of ten and two, and 11 end up with a picture.
        const Path file = i == 1 ? "missing.png" : writeFlag(std::to_string(i) + ".png");
        graphics.push_back(&skin.keep(std::make_unique<AM_AGG_Graphic>(&skin, file, 0)));
        if (i > 0) {
            graphics.back()->acquire();
        }
    }
    // The cache doesn't keep maps alive, so the loader's results are held here until the next
    // message.
    std::vector<std::shared_ptr<const AM_PixelMap>> decoded;
    for (const std::size_t expected : {10, 2, 0}) {
        AM_ImageRequests asked;
        skin.sendMessage(0, AM_Message_LoadImages{asked});
        EXPECT_EQ(asked.requests.size(), expected);
        // Cleared only after the message, so that the graphics can still take up the maps of the
        // previous round while they answer it.
        decoded.clear();
        std::ranges::transform(asked.requests, std::back_inserter(decoded), AM_PixelMapCache::load);
    }
    EXPECT_EQ(std::ranges::count_if(graphics, &AM_AGG_Graphic::isImageLoaded), 11);
}

TEST(Bitmap, IsDrawnScaledTurnedFadedAndClipped) {
    AM_AGG_Graphic flag(nullptr, writeFlag(), 0);
    const auto drawn = [&](const AM_Rect& rect, const AM_PaintOptions& options, float scale = 1) {
        auto context = std::make_unique<AM_AGG_Context>(100, 100, scale);
        flag.paint(*context, rect, options);
        return context;
    };
    // The rectangle is moved and sized to whole pixels, so its edges stay sharp.
    EXPECT_EQ(paintedBounds(*drawn({5.2f, 7, 20.4f, 20}, {})), (AM_PixelRect{5, 7, 20, 20}));
    // What remains visible is the right half from row 5 on. Its red part is 10 by 5 pixels and the
    // rest is transparent, hence 50.
    EXPECT_EQ(coveredArea(*drawn({-10, -5, 20, 20}, {})), 50);

    // More sizes than there are copies, and one width at several heights.
    for (float height = 24; height < 44; ++height) {
        const auto scaled = drawn({0, 0, 20, height}, {}, 2);
        // At scale 2 the picture takes 40 by 2 x height pixels, and three quarters of them are
        // covered: 60 x height. The tolerance allows for blended edges.
        EXPECT_NEAR(coveredArea(*scaled), 60 * height, 3 * height);
        EXPECT_EQ(scaled->getPixel(10, int(height * 1.5f)), 0xFF000080);
    }

    // A positive angle turns counterclockwise: red goes from the top to the left, and blue to the
    // lower right. The colours are stored multiplied by alpha, so half of the blue 0x80 is 0x40.
    const auto turned = drawn({0, 0, 20, 20}, {.angle = 90, .opacity = 0.5f});
    EXPECT_EQ(turned->getPixel(0, 0), 0x80800000);
    EXPECT_EQ(turned->getPixel(19, 19), 0x80000040);
    EXPECT_EQ(turned->getPixel(10, 9), 0u);

    AM_AGG_Context enlarged(100, 100);
    enlarged.copyGraphicDoubled(*flag.getPixelMap(), {0, 0, 20, 20});
    // Doubling both sides turns the 300 covered pixels into 1200. The enlarged copy is 2.5 times
    // as wide and high, 300 x 6.25 = 1875, and covers the first one entirely.
    EXPECT_EQ(coveredArea(enlarged), 1200);
    enlarged.copyGraphicEnlarged(*flag.getPixelMap(), {0, 0, 20, 20});
    EXPECT_EQ(coveredArea(enlarged), 1875);
    EXPECT_EQ(enlarged.getPixel(24, 49), 0xFF000080);
}

TEST(Bitmap, StaysSharpInARectangleOneRowTooHigh) {
    AM_AGG_Graphic graphic(nullptr, writeFlag(), 0);
    AM_AGG_Context exact(20, 21), higher(20, 21);
    graphic.drawScaled(exact, {0, 0, 20, 20});
    // Stretching 20 rows over 21 would blur or repeat some. Each row must match the exact drawing,
    // including the last, which stays empty.
    graphic.drawScaled(higher, {0, 0, 20, 21});
    for (int y = 0; y < 21; ++y)
        EXPECT_EQ(higher.getPixel(5, y), exact.getPixel(5, y)) << y;
}

TEST(Bitmap, AdjustsPixelsByItsOwnAndItsAncestorsValues) {
    AM_MultiFrameGraphic group(nullptr, 0);
    auto& bitmap = group.adopt(std::make_unique<AM_AGG_Graphic>(nullptr, "a.png", 0));
    std::vector<AM_Pixel> pixels = {0xFF400000, 0x80200000};
    // Without any values set the pixels pass through unchanged.
    EXPECT_TRUE(bitmap.adjustPixels(pixels, 1));
    EXPECT_EQ(pixels[0], 0xFF400000);

    group.setProperty("Exposure", 0, "1");
    bitmap.setProperty("Exposure", 0, "2");
    bitmap.setProperty("Hue", 0, "-120");
    // The group's 1 and the bitmap's own 2 are added.
    EXPECT_EQ(bitmap.getAdjustment(AM_Graphic::Adjustment::exposure), 3);
    bitmap.adjustPixels(pixels, 1);
    // The hue turned by 120 degrees carries red to blue, and the exposure about doubles the level,
    // 0x40 to 0x80. Alpha stays as it was.
    EXPECT_THAT(pixels, testing::ElementsAre(0xFF000080, 0x8000003F));
}

// Writes down how it's painted and draws nothing, so a test can read which frames a strip chose,
// in what order, at what angle and opacity.
struct Frame : AM_Graphic {
    Frame(const std::string& name, std::ostringstream& log) : AM_Graphic(nullptr, 0), log(log) {
        setName(name);
    }
    void paint(AM_Context&, const AM_Rect&, const AM_PaintOptions& options) override {
        // Adding 0 turns a negative zero into a plain one, which would otherwise be written as
        // "-0".
        log << getName() << " " << options.angle + 0.0f << " " << options.opacity << "; ";
    }
    std::ostringstream& log;
};

TEST(Strip, PicksTurnsAndCrossFadesItsFrames) {
    // The name decides how a strip is painted. With "_rot90" the 90 degrees are spread over two
    // steps of 45: a value of 0.125 lies a quarter of a step past f1, so f1 is turned by -11.25
    // and f10 by 33.75 with a quarter of the opacity. A plain strip shows the nearest frame, and
    // nothing for the value 7.
    const struct {
        const char* name;
        float value;
        const char* painted;
    } cases[] = {
        {"plain", 0.4f, "f10 0 1; "},
        {"plain", 7, ""},
        {"knob_rot90", 1, "f2 0 1; "},
        {"knob_rot90", 0.125f, "f1 -11.25 1; f10 33.75 0.25; "},
        {"a_LED_rot90", 0.125f, "f1 -11.25 1; f10 33.75 0.25; "},
        {"lamp_LED", 0.5f, "f10 0 0.5; f2 0 0.25; "},
    };
    for (const auto& [name, value, painted] : cases) {
        std::ostringstream log;
        AM_MultiFrameGraphic strip(nullptr, 0);
        strip.setName(name);
        // The frames come in no useful order and are sorted by name as text, so f10 stands between
        // f1 and f2.
        for (const char* frame : {"f10", "f2", "f1"}) {
            strip.adopt(std::make_unique<Frame>(frame, log));
        }
        // The level reaches only the strip named "lamp_LED", whose opacities add up to 0.75. The
        // others are painted as if it weren't set.
        strip.setLevel(0.75f);
        AM_AGG_Context context;
        strip.drawScaled(context, {}, value);
        EXPECT_EQ(log.str(), painted) << name;
        // An index past the end gives the last frame's name.
        EXPECT_EQ(strip.getFrameName(99), "f2");
        EXPECT_EQ(strip.findFrame("f10"), strip.getFrame(1));
        EXPECT_EQ(strip.findFrame("f3"), nullptr);
    }
}

}  // namespace Bitmaps_test
