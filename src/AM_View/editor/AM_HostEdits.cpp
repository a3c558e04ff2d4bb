#include "AM_View/editor/AM_HostEdits.h"

#include "AM_View/interface/AM_EditorScope.h"
#include "AudioModulesFrame/basics/AM_Types.h"

#include <utility>

namespace {

template <class Call, class... Arguments>
void tellHost(const Call& call, const ParamInfo& info, Arguments... arguments) {
    if (call && info.publishedIndex.exists())
        AM_EditorScope::afterwards([call, info, arguments...] { call(info, arguments...); });
}

}  // namespace

void AM_HostEdits::hold(const ParamInfo& info, bool holds) {
    if (holds && held_.insert(&info).second)
        tellHost(host_.beginEdit, info);
    else if (!holds && held_.erase(&info) != 0)
        tellHost(host_.endEdit, info);
}

void AM_HostEdits::releaseAll() {
    for (const ParamInfo* const info : std::exchange(held_, {}))
        tellHost(host_.endEdit, *info);
}

void AM_HostEdits::edit(const ParamInfo& info, float value) {
    const bool isAlone = !held_.contains(&info);
    if (isAlone)
        tellHost(host_.beginEdit, info);
    tellHost(host_.performEdit, info, value);
    if (isAlone)
        tellHost(host_.endEdit, info);
}
