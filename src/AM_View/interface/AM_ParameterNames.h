// Finds a parameter by its names without walking the table: a skin asks hundreds of times.
#pragma once

#include <map>
#include <string_view>
#include <utility>

class AM_IParameterProvider;
struct ParamInfo;

class AM_ParameterNames {
public:
    // The provider's records outlive the index.
    explicit AM_ParameterNames(const AM_IParameterProvider& provider);

    // By short names or aliases. Where several match, the first of the table; null for none.
    const ParamInfo* find(std::string_view module, std::string_view parameter) const;

private:
    std::map<std::string_view, int> modules_;
    std::map<std::pair<int, std::string_view>, const ParamInfo*> parameters_;
};
