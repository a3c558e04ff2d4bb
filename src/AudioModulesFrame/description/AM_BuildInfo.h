// The branch and the commit from which the build was configured.
#pragma once

#include <string_view>

struct AM_BuildInfo {
    std::string_view branch;
    std::string_view hash;

    constexpr std::string_view shortHash() const { return hash.substr(0, 10); }
};

AM_BuildInfo getBuildInfo();
