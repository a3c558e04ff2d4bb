// The pages of eight knobs that hosts put on hardware controllers.
#pragma once

#include "PluginABI/clap_abi.h"

#include <cstdint>
#include <vector>

class AM_AudioMan;

// Main thread.
class AM_CLAP_RemoteControls {
public:
    explicit AM_CLAP_RemoteControls(AM_AudioMan& engine) : engine_(engine) {}

    uint32_t count();
    bool getPage(uint32_t index, Clap::RemotePage* page);

private:
    // Which parameter is where stays as it is, so the pages are made once.
    const std::vector<Clap::RemotePage>& getPages();

    AM_AudioMan& engine_;
    std::vector<Clap::RemotePage> pages_;
};
