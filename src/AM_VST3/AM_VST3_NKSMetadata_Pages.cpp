// Where the user of an NKS controller finds the parameters: on pages of knobs, and by module.
#include "AM_VST3/AM_VST3_NKSMetadata.h"
#include "AudioModulesFrame/description/AM_ControllerPages.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <algorithm>

namespace {

using Entry = NKS::NavigationPage::Entry;

Entry makeEntry(const AM_AudioMan& engine, const ParamInfo* info) {
    if (!info)
        return {-1, "space"};
    const ModuleInfo* const module = engine.modules().getModuleInfo(info->moduleID);
    return {info->publishedIndex.number(),
            module ? engine.parameters().getParamStr8(module->longName, info->shortName)
                   : info->shortName};
}

bool contains(const std::vector<std::string>& names, std::string_view name) {
    return std::ranges::find(names, name) != names.end();
}

// What a module shows within its section.
struct Group {
    size_t section;
    std::string module;
    std::vector<const ParamInfo*> parameters;
};

// In the order in which hosts list their first parameters.
std::vector<Group> collectGroups(const AM_AudioMan& engine,
                                 const std::vector<AM_NKSSectionDefinition>& definitions) {
    const AM_NKSSectionMap choices = engine.getNKSSectionMap();
    std::vector<Group> groups;
    for (int index = 0; index < engine.parameters().getNumPublishedParameters(); ++index) {
        const ParamInfo* const info = engine.parameters().getParamInfo(AM_HostIndex(index));
        const std::string module = engine.modules().getModuleInfo(info->moduleID)->longName;
        const auto section = std::ranges::find_if(
            definitions, [&](const auto& each) { return contains(each.modules, module); });
        const auto choice = choices.find(module);
        if (section == definitions.end() ||
            (choice != choices.end() && !contains(choice->second, info->shortName)))
            continue;
        auto group = std::ranges::find(groups, module, &Group::module);
        if (group == groups.end())
            group = groups.insert(group, {size_t(section - definitions.begin()), module, {}});
        group->parameters.push_back(info);
    }
    return groups;
}

}  // namespace

// What we call a section is a page on the controller, which has room for two of ours.
std::vector<NKS::NavigationPage> buildNKSPages(AM_AudioMan& engine) {
    constexpr uint32_t tag = 2;  // tells the product who asks
    constexpr size_t numUsed = 2;
    std::vector<AM_ControllerLayoutPage> layout;
    engine.createControllerLayout(tag, AM_ControllerLayoutPage::maximum, layout);
    layout.erase(layout.begin() + std::min(layout.size(), numUsed), layout.end());

    std::vector<NKS::NavigationPage> pages;
    for (const AM_ControllerLayoutPage& ours : layout) {
        const size_t first = pages.size();
        for (const AM_ControllerLayoutPageSection& section : ours.getSections()) {
            if (pages.size() == first || pages.back().name != section.name)
                pages.push_back({section.name, {}});
            for (const AM_ControllerLayoutParameter& knob : section.parameters)
                pages.back().entries.push_back(makeEntry(engine, knob.descriptor));
        }
    }
    return pages;
}

std::vector<NKS::NavigationSection> buildNKSSections(const AM_AudioMan& engine) {
    const std::vector<AM_NKSSectionDefinition> definitions = engine.getNKSSectionDefinitions();
    std::vector<NKS::NavigationSection> sections;
    for (const AM_NKSSectionDefinition& definition : definitions)
        sections.push_back({definition.name, {}});
    for (Group& group : collectGroups(engine, definitions)) {
        std::ranges::sort(group.parameters, {}, &ParamInfo::moduleParamIndex);
        NKS::NavigationPage& page = sections[group.section].groups.emplace_back();
        page.name = group.module;
        for (const ParamInfo* info : group.parameters)
            page.entries.push_back(makeEntry(engine, info));
    }
    return sections;
}
