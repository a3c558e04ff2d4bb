// WAV files against those of sox, and damaged ones.
#include "wavetables/WavFile.h"

#include "AM_Files/AM_FileView.h"
#include "Platform/AM_Platform.h"
#include "support/TestFolder.h"

#include <cmath>
#include <cstring>
#include <gtest/gtest.h>

namespace WavFile_test {

// The quotes keep a folder with spaces in one piece. Because of the &&, a failed change of folder
// counts as a failure too, and the command doesn't run elsewhere.
bool runInTestFolder(const std::string& command) {
    return std::system(("cd '" + testFolder().string() + "' && " + command).c_str()) == 0;
}

std::string bytesOf(const std::string& name) {
    // Copies the text while the temporary mapping still exists.
    return std::string(AM_FileView::FileMap::open(testFolder() / name).text());
}

// Interleaved, with a full scale of 1.
std::vector<float> samplesBySox(const std::string& name) {
    // Overwrites samples.raw on each call, so the result has to be read before the next one.
    EXPECT_TRUE(runInTestFolder("sox -V1 " + name + " -t f32 samples.raw"));
    const std::string bytes = bytesOf("samples.raw");
    // The raw format has no header, so the number of samples is the size divided by four. Copying
    // the bytes avoids reading floats through a pointer that may not be aligned for them.
    std::vector<float> samples(bytes.size() / sizeof(float));
    std::memcpy(samples.data(), bytes.data(), bytes.size());
    return samples;
}

// Reuses one file name, so each call replaces the previous bytes. The record is passed in, which
// lets a test see what a failed load leaves in it.
bool loadBytes(WaveRecord& record, std::string_view bytes) {
    EXPECT_TRUE(AM_Platform::writeFileSafely(testFolder() / "made.wav", bytes));
    return loadWav(record, testFolder() / "made.wav");
}

// Writes three frames of 64 samples and returns the 192 values, for comparison with what is read
// back.
std::vector<float> saveSine(const std::string& name, std::string_view title) {
    std::vector<float> samples(3 * 64);
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = 0.9f * std::sin(0.1f * static_cast<float>(i));
    EXPECT_TRUE(saveWavetable({.samplesPerFrame = 64, .frameCount = 3}, testFolder() / name, title,
                              samples));
    return samples;
}

TEST(WavFile, LoadsWhatSoxWritesWithItsValues) {
    // The factor turns sox's value into the one expected of loadWav. A 16-bit sample s is s /
    // 32768 in sox, and times 32768 / 65535.5 that makes s / 65535.5, so integer formats reach
    // about half of full scale. Floats keep their values.
    const std::pair<std::string, double> formats[] = {
        {"-b 8", 128 / 255.5}, {"-b 16", 32768 / 65535.5}, {"-b 24", 0.5},
        {"-b 32", 0.5},        {"-e float -b 32", 1.0},    {"-e float -b 64", 1.0}};
    for (const auto& [format, level] : formats) {
        for (const int channels : {1, 2}) {
            SCOPED_TRACE(format + ", channels: " + std::to_string(channels));
            // The odd length of 501 samples gives 8-bit mono data an odd number of bytes. In
            // stereo the channels carry different waves, so swapping them would be noticed.
            ASSERT_TRUE(runInTestFolder("sox -V1 -r 48000 -n -c " + std::to_string(channels) + " " +
                                        format + " in.wav synth 501s sine 440 saw 300 vol 0.9"));
            WaveRecord record;
            ASSERT_TRUE(loadWav(record, testFolder() / "in.wav"));
            EXPECT_EQ(record.buffer.getSampleRate(), 48000u);
            // These are assertions, not expectations, because the loop below indexes by the
            // channel and frame counts.
            ASSERT_EQ(record.buffer.getNumChannels(), channels);
            ASSERT_EQ(record.buffer.getFrames(), 501u);
            const std::vector<float> expected = samplesBySox("in.wav");
            ASSERT_EQ(std::ssize(expected), 501 * channels);
            // Sox interleaves the channels, whereas the buffer keeps them apart. In stereo, i = 5
            // is frame 2 of channel 1.
            for (int i = 0; i < 501 * channels; ++i)
                ASSERT_NEAR(record.buffer.channel(i % channels)[i / channels], expected[i] * level,
                            2e-7);
        }
    }
}

TEST(WavFile, AnExportOpensInSoxAndLoadsBackIdentically) {
    // The title is longer than the 255 characters that come back below, to show where it is cut.
    const std::vector<float> samples = saveSine("table.wav", std::string(300, 'n'));
    const std::string bytes = bytesOf("table.wav");
    // The samples start at byte 380, whatever the length of the title, and take four bytes each:
    // 380 + 768 = 1148.
    EXPECT_EQ(bytes.size(), 380 + 4 * samples.size());
    // The explicit length is needed since the text contains zero bytes. The 3 and the 0x40 are the
    // frame count and the samples per frame from saveSine.
    EXPECT_EQ(bytes.substr(36, 20), std::string("kvWT\x10\1\0\0\0\0\0\0\3\0\0\0\x40\0\0\0", 20));
    EXPECT_EQ(bytes.substr(324, 52), "<!>2048 00000000 wavetable (www.tolvane.example)data");

    const std::vector<float> bySox = samplesBySox("table.wav");
    // Sox works with 32-bit integers inside, so its values get a small tolerance, while our own
    // loader must return identical floats.
    ASSERT_EQ(bySox.size(), samples.size());
    for (size_t i = 0; i < samples.size(); ++i)
        EXPECT_NEAR(bySox[i], samples[i], 1e-7);

    WaveRecord record;
    ASSERT_TRUE(loadWav(record, testFolder() / "table.wav"));
    EXPECT_EQ(record.name, std::string(255, 'n'));
    const float* loaded = record.buffer.channel(0);
    EXPECT_EQ(std::vector(loaded, loaded + record.buffer.getFrames()), samples);
}

TEST(WavFile, AFailedWriteSaysSo) {
    const float samples[4] = {};
    const auto file = testFolder() / "table.wav";
    EXPECT_FALSE(saveWavetable({}, file, "empty", samples));
    // Two frames of four need eight samples, but the array holds four.
    EXPECT_FALSE(saveWavetable({.samplesPerFrame = 4, .frameCount = 2}, file, "short", samples));
    // A refused save must not leave a file behind.
    EXPECT_FALSE(exists(file));
    // /dev/null isn't a folder, so the file can't be created there and the failure comes from the
    // system rather than from the arguments.
    EXPECT_FALSE(
        saveWavetable({.samplesPerFrame = 4, .frameCount = 1}, "/dev/null/table.wav", "", samples));
}

TEST(WavFile, DamagedFilesGiveWhatTheyHoldOrNothing) {
    ASSERT_TRUE(runInTestFolder("sox -V1 -r 8000 -n -e a-law alaw.wav synth 100s sine 440"));
    WaveRecord record;
    EXPECT_FALSE(loadWav(record, testFolder() / "alaw.wav"));
    EXPECT_FALSE(loadWav(record, testFolder() / "missing.wav"));

    const size_t frames = saveSine("whole.wav", "Name").size();
    const std::string whole = bytesOf("whole.wav");
    // Bytes 376 to 379 hold the size of the data. A size far beyond the end of the file is cut to
    // what is there, so all 192 frames load.
    EXPECT_TRUE(loadBytes(record, std::string(whole).replace(376, 4, "\xFF\xFF\xFF\xFF")));
    EXPECT_EQ(record.buffer.getFrames(), frames);
    EXPECT_FALSE(loadBytes(record, std::string(whole).replace(22, 2, 2, '\0'))) << "no channels";
    EXPECT_FALSE(loadBytes(record, std::string(whole).replace(12, 4, "junk"))) << "no format";
    // The two failed loads have left the record as it was.
    EXPECT_EQ(record.buffer.getFrames(), frames);

    // From 380 bytes on the header is complete, and the load succeeds even with no samples. The
    // last length leaves 11 bytes of data: two whole floats and three bytes that are dropped.
    for (const size_t length : {0, 11, 19, 30, 50, 330, 379, 380, 391}) {
        EXPECT_EQ(loadBytes(record, whole.substr(0, length)), length >= 380) << length;
    }
    EXPECT_EQ(record.buffer.getFrames(), 2u);
    // Breaks the first 44 bytes one at a time. Some of these files may load and others not, so the
    // result is ignored; what counts is that the record never claims more samples than were saved.
    for (size_t position = 0; position < 44; ++position) {
        loadBytes(record, std::string(whole).replace(position, 1, "\xFF"));
        EXPECT_LE(record.buffer.getFrames() * record.buffer.getNumChannels(), frames);
    }
}

}  // namespace WavFile_test
