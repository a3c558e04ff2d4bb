// Finds modules and parameters by the names that scripts give them.
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

namespace {

bool isGap(std::string_view text, size_t position) {
    return position < text.size() && (text[position] == ' ' || text[position] == '_');
}

enum class Match { none, beginning, whole };

// Names in scripts have no blanks: a single blank or underscore on either side doesn't count. What
// follows the known name doesn't either, so "Osc1" finds "Osc".
Match compare(std::string_view known, std::string_view name) {
    size_t i = 0;
    size_t k = 0;
    for (;; ++i, ++k) {
        i += isGap(known, i);
        k += isGap(name, k);
        if (i == known.size())
            return k == name.size() ? Match::whole : Match::beginning;
        if (k == name.size() || known[i] != name[k])
            return Match::none;
    }
}

// The index of an equal name, else of one that differs in blanks only, else of the first that the
// name begins with; -1 for none.
template <typename GetName>
int32_t findName(int32_t first, int32_t end, std::string_view name, GetName getName) {
    int32_t similar = -1;
    int32_t beginning = -1;
    for (int32_t i = first; i < end; ++i) {
        const std::string_view known = getName(i);
        if (known == name)
            return i;
        const Match match = compare(known, name);
        if (match == Match::whole && similar < 0)
            similar = i;
        if (match == Match::beginning && beginning < 0)
            beginning = i;
    }
    return similar >= 0 ? similar : beginning;
}

}  // namespace

int32_t AM_ParaMan::findModuleIndex(std::string_view name) const {
    const int32_t selected = getCoreValue(CoreParameter::selectedModule);
    if (name == "Current" || (name == "Selected" && selected <= 0))
        return currentModule_;
    if (name == "Selected")
        return selected;
    const AM_AudioMan& owner = *getOwner();
    return findName(0, owner.modules().getNumModules(), name,
                    [&](int32_t index) { return owner.modules().getModuleInfo(index)->longName; });
}

int32_t AM_ParaMan::findParameterByLongName(int32_t module, std::string_view name) const {
    const AM_AudioObject* const object = getOwner()->modules().getModuleByIndex(module);
    if (!object)
        return -1;
    const auto first = static_cast<int32_t>(object->getFirstParameterIndex());
    return findName(first, first + static_cast<int32_t>(object->getNumParameters()), name,
                    [this](int32_t index) { return table_[index].longName; });
}
