// What pads and dials write into a skin, and what they make of hostile skins and presets.
#include "support/editor/ControlChecks.h"
#include "support/gallery/GalleryRig.h"

// Shows a page of pads and one of dials from skin text, reads the records back out of the running
// controls, and rebuilds the page from them; both pictures must be equal. The controls then meet
// odd skin properties, and parameters overwritten with one repeated word, while clicks and drags
// make them use the damaged data.
extern const GalleryFamily padFamily;
extern const GalleryFamily dialFamily;

namespace Records_test {

TEST(PadRecords, BothPagesReadBackAsTheyWereWritten) {
    for (const GalleryFamily* family : {&padFamily, &dialFamily}) {
        const std::string page = family->makePage();
        // The second rig takes colours and graphics from the original text and the rest from the
        // records. GR covers both GRAPHIC and GR_PROPERTY lines.
        const std::string look = [&] {
            std::istringstream lines(page);
            std::string kept;
            for (std::string line; std::getline(lines, line);)
                kept += line.starts_with("COLOUR") || line.starts_with("GR") ? line + "\n" : "";
            return kept;
        }();
        std::string records;
        std::vector<AM_Pixel> picture;
        {
            GalleryRig rig(page);
            rig.wait(500);
            picture = rig.snapshot();
            records = recordsOfPage(rig);
        }
        GalleryRig rig(look + records);
        rig.wait(500);
        EXPECT_TRUE(rig.snapshot() == picture) << family->name;
        // Reading the rebuilt page must give the same text again, so a round trip loses nothing
        // and adds nothing.
        EXPECT_EQ(recordsOfPage(rig), records);
    }
}

TEST(PadRecords, HostileProperties) {
    for (const char* type :
         {"RangeSlider", "MetaRange", "MetaXY", "MultiXY", "SplineEQ_View", "Scale4",
          "SnapshotDial", "MultiKnob", "DPad", "FilePad", "Sticker", "EncoderRGB"})
        maltreat(type, Skin::property("It", "s_parameter", "Filter:Cutoff", 63) +
                           Skin::property("It", "s_offset", "Filter:Reso", 500) +
                           Skin::property("It", "client", "It"));
}

// Fills the parameter with one word.
void fill(GalleryRig& rig, const char* name, uint32_t word) {
    // Counts whole words, so a parameter of 10 bytes would be handed two words, 8 bytes.
    const std::vector<uint32_t> words(rig.getBytes(name).size() / sizeof(word), word);
    rig.setBytes(name, std::as_bytes(std::span(words)));
}

TEST(PadRecords, HostileRecordsOfPresets) {
    constexpr uint32_t subMenuOrText = 0x41410841;
    // As signed integers 0xFFFFFFFB is -5 and 0x80000000 the lowest value; as floats they are a
    // NaN and negative zero.
    const uint32_t words[] = {0, 1, 33, 1'000'000'000, 0xFFFFFFFB, 0x80000000, subMenuOrText};
    GalleryRig pads(padFamily);
    for (const uint32_t word : words) {
        fill(pads, "Pads:Menu", word);
        fill(pads, "Pads:Scale", word);
        pads.rightClick("Multi");
        for (const vec2 corner : {vec2{705, 432}, {885, 308}})
            pads.dragBy(corner, {30, 30});
        EXPECT_TRUE(pads.isPictureCurrent());
    }

    GalleryRig dials(dialFamily);
    for (const char* damaged : {"Dials:Coord", "Dials:Table"}) {
        for (const uint32_t word : words) {
            for (const vec2 arrow : {vec2{430, 30}, {430, 110}, {390, 70}, {470, 70}}) {
                // Filled again before each click, since the previous click may have rewritten the
                // record.
                fill(dials, damaged, word);
                dials.click(arrow);
            }
        }
    }
    const int32_t tooManyRows[] = {1'000'000'000, 3, 1, 0, 2, 3, 4, -4};
    dials.setRecord("Dials:Table", tooManyRows);
    fill(dials, "Dials:Coord", 0);
    for (const vec2 arrow : {vec2{470, 70}, {430, 110}, {430, 110}})
        dials.click(arrow);
    EXPECT_EQ(dials.get("Dials:Mode"), 2);
}

}  // namespace Records_test
