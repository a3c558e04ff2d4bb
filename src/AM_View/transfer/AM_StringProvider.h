// Something that gives a text on request, such as a help text for the info display.
#pragma once

#include <string>

class AM_StringProvider {
public:
    virtual ~AM_StringProvider() = default;
    virtual std::string getString() const = 0;
};
