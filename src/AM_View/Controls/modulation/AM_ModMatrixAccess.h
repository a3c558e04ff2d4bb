// The engine's modulation matrix as the editor sees it: through the parameters of its slots.
#pragma once

#include "AM_View/core/AM_View_Interface.h"

#include <functional>

class AM_ViewControl;
namespace AM_Menu {
class Menu;
}

// One of the view interface's slots. Its destinations count from 0.
struct AM_ModSlot {
    enum class Kind { dest, depth, curve, quantize, rectify, slew, sampleAndHold };

    AM_View_Interface* engine = nullptr;
    const char* moduleName = nullptr;
    int numDestinations = 0;

    // "Source" and "Via", which every slot has.
    const ParamInfo& source() const;
    const ParamInfo& via() const;
    // Null where the slot has no such parameter.
    const ParamInfo* findSlotParameter(std::string_view baseName, int destination) const;
    const ParamInfo* getSlotParameter(Kind kind, int destination) const;
    // The index of the modulated parameter; below 1 while the destination is empty.
    int getTarget(int destination) const;

    // Both note what they write for undo.
    void resetSlotParameter(Kind kind, int destination) const;
    void clearModulationRoute(int destination) const;
};

struct ModRouting {
    int source = 0;
    AM_ModSlot slot;
    int destination = 0;
    const ModuleInfo* module = nullptr;  // of the target
    const ParamInfo* target = nullptr;
};

// The engine's present value of a source, a via or a destination.
int readMatrixIndex(const AM_View_Interface& engine, const ParamInfo& parameter);

// All lists are in the order of the slots.
std::vector<AM_ModSlot> listMatrixSlots(AM_View_Interface& engine);
std::vector<ModRouting> findModulationsFromSource(AM_View_Interface& engine, int source);
std::vector<ModRouting> findModulationsToTarget(AM_View_Interface& engine, int parameterIndex);

// As the edition's menu calls it; empty for a source that doesn't exist.
std::string getModSourceName(const AM_View_Interface& engine, int source);

// Routes the source to the target at depth 0, and notes all that it writes for undo. A free
// destination beside the same source comes before a free slot. Gives the "Dest" parameter that was
// written, or null when the matrix is full.
const ParamInfo* addModulationRoute(AM_View_Interface& engine, int source, const ParamInfo& target);

// Brings the controls that show the parameter into view.
void revealControlsOfParameter(const AM_View_Interface& engine, const ParamInfo& parameter);

// The sub-menu "remove modulation", with an entry for each routing; nothing without any. An entry
// is called after one end of its routing. `showsMatrix` is asked when it is chosen.
enum class RoutingEnd { source, target };
std::optional<AM_Menu::Menu> buildRemoveModulationMenu(AM_ViewControl& owner,
                                                       const std::vector<ModRouting>& routings,
                                                       RoutingEnd named,
                                                       const std::function<bool()>& showsMatrix);
