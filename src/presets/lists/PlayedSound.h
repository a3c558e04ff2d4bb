// The sound that plays, to be compared with what preset files hold.
#pragma once

#include "AudioModulesFrame/formats/AM_StateCodec.h"

#include <map>
#include <string>
#include <string_view>

class AM_View_Interface;

// A namesake of the current preset may be anybody's. It is the one that plays if it sets the same
// values; texts, tags and what belongs to the instance don't count.
class PlayedSound {
public:
    // A preset may leave locked knobs and modules that are off as they were, so only the whole
    // sound has them.
    enum class Extent { loaded, whole };

    explicit PlayedSound(AM_View_Interface& engine, Extent extent = Extent::loaded);

    // The text of a whole preset.
    bool isHeldBy(std::string_view preset) const;

private:
    using Values = std::map<int, std::string>;  // by ParamID, as presets write them

    bool isLoaded(const ParamInfo& info) const;
    Values readValues(std::string_view preset) const;
    bool isAlike(int parameter, const std::string& played, const std::string* held) const;

    AM_View_Interface& engine_;
    const Extent extent_;
    const Values values_;
};
