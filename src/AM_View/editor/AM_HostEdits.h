// Tells a host of the user's edits, every value between a begin and an end.
#pragma once

#include <functional>
#include <set>

struct ParamInfo;

// What a format tells its host about the editor. The edits are those of published parameters. The
// calls come without any lock held, perhaps when the editor has been closed already, so what they
// use lives as long as the plug-in.
struct AM_HostCalls {
    std::function<void(const ParamInfo& info)> beginEdit;
    std::function<void(const ParamInfo& info, float value)> performEdit;
    std::function<void(const ParamInfo& info)> endEdit;
};

// Parameters that aren't published are passed over.
class AM_HostEdits {
public:
    explicit AM_HostEdits(AM_HostCalls host) : host_(std::move(host)) {}
    ~AM_HostEdits() { releaseAll(); }
    AM_HostEdits(const AM_HostEdits&) = delete;
    AM_HostEdits& operator=(const AM_HostEdits&) = delete;

    // Holding what is held already, and releasing what isn't, does nothing.
    void hold(const ParamInfo& info, bool holds);
    // For an editor that is closed in mid-drag.
    void releaseAll();
    // A gesture of its own unless the parameter is held.
    void edit(const ParamInfo& info, float value);

private:
    const AM_HostCalls host_;
    std::set<const ParamInfo*> held_;
};
