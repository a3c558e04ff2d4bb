#include "ObjectLibrary/MidiModules/clocks/SourceModuleSelector.h"

#include "AM_STD/AM_Trace.h"

AM_SourceModuleSelector::AM_SourceModuleSelector(AM_AudioMan* owner, std::string_view name)
    : AM_AudioObject(owner, name),
      parameter_("srcModl", "Source", ParamKind::integer, 0, 0, 0, ParamFlag::notifiesModule) {
    setParameterTable({&parameter_, 1});
}

void AM_SourceModuleSelector::addSource(const AM_AudioObject* module, const char* shownName) {
    if (numSources_ == maxSources) {
        AM_STD::trace(
            "Error. AM_SourceModuleSelector::addSourceOption: Can't add another clock source. Will "
            "ignore call!");
        return;
    }
    names_[numSources_] = shownName ? shownName : module->getLongName();
    sources_[numSources_] = module;
    parameter_.maxValue = static_cast<float>(numSources_);
    parameter_.valueNames = std::span(names_).first(++numSources_);
}

uint32_t AM_SourceModuleSelector::getSelectedSourceModuleId() {
    const auto selected = static_cast<uint32_t>(getParameterFloat(0));
    return selected < numSources_ ? sources_[selected]->getModuleID() : 0;
}

void AM_SourceModuleSelector::setParameter(uint32_t, float) {
    sourceChanged_.store(true, std::memory_order_relaxed);
}
