// Hosts that end as hosts shouldn't: audio still plays, or plug-ins are released among the host's
// own static objects. Neither may end in a crash, which users see as a message.
#include "AM_AAX/AaxHost.h"
#include "AM_VST3/Vst3Host.h"
#include "hosts/ClapHost.h"
#include "hosts/Vst2Host.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <thread>

namespace Formats_Exit_test {

constexpr uint32_t numFrames = 256;

struct Clap {
    const ClapLibrary library{VANTOR_CLAP};
    const std::unique_ptr<ClapInstance> instance = library.create("com.Tolvane.Vantor-5");
    ClapInstance& host = *instance;
};
struct Vst3 {
    const Vst3Library library{VANTOR_VST3};
    Vst3Instance host{library, "Vantor-5"};
};
struct Vst2 {
    Vst2Instance host{VANTOR_VST "Vantor-5.so"};
};
struct Aax {
    const AaxLibrary library{VANTOR_CLAP};
    AaxInstance host{library, "Vantor-5"};
};

template <class Format>
void playBlock(Format& plugin) {
    if constexpr (std::is_same_v<Format, Vst3>)
        plugin.host.noteOn(0, 48, 0.8f);
    else
        plugin.host.midi(0, 0x90, 48, 100);
    plugin.host.process(numFrames);
}

// A static object of a host, which is there before it loads any plug-in.
template <class Format>
struct Host {
    ~Host() {
        if (releasesAtExit) {
            playBlock(*plugin);
            delete plugin;
        } else {
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
    }

    bool releasesAtExit = false;
    Format* plugin = nullptr;
};

template <class Format>
[[noreturn]] void endHost(bool releasesAtExit) {
    static Host<Format> host;
    host.releasesAtExit = releasesAtExit;
    host.plugin = new Format;
    host.plugin->host.activate(48000.0, numFrames);
    playBlock(*host.plugin);
    if (!releasesAtExit)
        std::thread([] {
            for (;;)
                playBlock(*host.plugin);
        }).detach();
    std::exit(0);
}

template <class Format>
class HostileExit : public testing::Test {};
using AllFormats = testing::Types<Clap, Vst3, Vst2, Aax>;
TYPED_TEST_SUITE(HostileExit, AllFormats);

TYPED_TEST(HostileExit, MayComeWhileAudioPlays) {
    EXPECT_EXIT(endHost<TypeParam>(false), testing::ExitedWithCode(0), "");
}

TYPED_TEST(HostileExit, MayReleasePluginsAmongStaticObjects) {
    EXPECT_EXIT(endHost<TypeParam>(true), testing::ExitedWithCode(0), "");
}

}  // namespace Formats_Exit_test
