// What nobody could be told because the editor was closing: the next one tells it.
#pragma once

#include <functional>

class AM_ViewMan;

namespace UntoldNews {

// Any thread. The telling must not wait.
void add(std::function<void(AM_ViewMan&)> telling);
// Each editor calls it with every tick.
void tellAll(AM_ViewMan& viewMan);

}  // namespace UntoldNews
