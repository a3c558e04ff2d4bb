/*
 * Turns the engine's controller layout into the flat list of pages that hosts ask for by index.
 * The first call of count or getPage builds the list through getPages, and later calls read the
 * stored one. Each section with parameters gives one page, in layout order.
 */
#include "AM_CLAP/AM_CLAP_RemoteControls.h"

#include "AM_Files/AM_String.h"
#include "AudioModulesFrame/description/AM_ControllerPages.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr uint32_t remoteControlsTag = 47806;  // tells the product who asks

// A control without a descriptor or a published index gets invalidId, so its slot stays in place
// but unassigned.
uint32_t getParameterId(const AM_ControllerLayoutParameter& control) {
    const AM_HostIndex index =
        control.descriptor ? control.descriptor->publishedIndex : AM_HostIndex();
    return index.exists() ? static_cast<uint32_t>(index.number()) : Clap::invalidId;
}

}  // namespace

// Hosts show what we call a section as a page, and our pages as the sections that hold them.
const std::vector<Clap::RemotePage>& AM_CLAP_RemoteControls::getPages() {
    // An empty result isn't remembered: the next call asks the engine again.
    if (!pages_.empty())
        return pages_;
    std::vector<AM_ControllerLayoutPage> layout;
    engine_.createControllerLayout(remoteControlsTag, AM_ControllerLayoutPage::maximum, layout);
    for (const AM_ControllerLayoutPage& ours : layout) {
        for (const AM_ControllerLayoutPageSection& section : ours.getSections()) {
            if (section.parameters.empty())
                continue;
            Clap::RemotePage& page = pages_.emplace_back();
            // Ids count the pages made, so skipped sections leave no gap.
            page.pageId = static_cast<uint32_t>(pages_.size() - 1);
            AM_STD::copyText(ours.getName(), page.sectionName);
            AM_STD::copyText(section.name, page.pageName);
            std::ranges::fill(page.parameterIds, Clap::invalidId);
            // Parameters beyond the slots are dropped; with 5 for 8 slots, the last 3 stay
            // invalidId.
            const size_t count = std::min(section.parameters.size(), std::size(page.parameterIds));
            std::transform(section.parameters.begin(), section.parameters.begin() + count,
                           page.parameterIds, getParameterId);
        }
    }
    return pages_;
}

uint32_t AM_CLAP_RemoteControls::count() {
    return static_cast<uint32_t>(getPages().size());
}

bool AM_CLAP_RemoteControls::getPage(uint32_t index, Clap::RemotePage* page) {
    if (!page || index >= count())
        return false;
    *page = getPages()[index];
    return true;
}
