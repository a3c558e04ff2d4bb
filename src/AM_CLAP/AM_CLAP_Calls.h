// From the plain functions of the host's tables to the members of our objects.
#pragma once

#include "AudioModulesFrame/basics/HostGuard.h"
#include "PluginABI/clap_abi.h"

#include <type_traits>

// An entry of a table: calls a member function of the Object that the plug-in's record names,
// or, with the name of a data member in front, one of that part.
//
//     const Clap::LatencyExtension latency{AM_CLAP_Call<Plugin, &Plugin::getLatency>{}};
template <class Object, auto... path>
struct AM_CLAP_Call {
    template <class Result, class... Arguments>
    using Function = Result (*)(const Clap::Plugin*, Arguments...);

    template <class Result, class... Arguments>
    constexpr operator Function<Result, Arguments...>() const {
        return [](const Clap::Plugin* plugin, Arguments... arguments) -> Result {
            return AM_guardHostCall([&]() -> Result {
                return call(*static_cast<Object*>(plugin->data), path..., arguments...);
            });
        };
    }

private:
    template <class Owner, class Method, class... Arguments>
    requires std::is_member_function_pointer_v<Method>
    static auto call(Owner& owner, Method method, Arguments... arguments) {
        return (owner.*method)(arguments...);
    }
    template <class Owner, class Part, class... Rest>
    requires std::is_member_object_pointer_v<Part>
    static auto call(Owner& owner, Part part, Rest... rest) { return call(owner.*part, rest...); }
};
