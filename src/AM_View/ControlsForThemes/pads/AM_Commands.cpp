/*
 * Builds menus from a row of fixed-size entries and sends chosen commands back through a port.
 * buildCommandMenu gives a picked entry's command and label to the callback; callCommand sends a
 * command only if the parameter can take it, and otherwise traces why.
 */
#include "AM_View/ControlsForThemes/pads/AM_Commands.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/dialogs/AM_Menu.h"

namespace AM_Commands {

void buildCommandMenu(AM_Menu::Menu& menu, const AM_PortValue& list, const Callback& callback) {
    constexpr std::size_t deepestMenu = 32;
    // A stack of the menus being filled: entries go into the last, and the caller's menu stays at
    // the bottom.
    std::vector<AM_Menu::Menu*> open{&menu};
    for (std::span rest = list.bytes();
         const auto entry = AM_PortValue::block(rest).as<MenuEntry>();
         rest = rest.subspan(sizeof(MenuEntry))) {
        const Command command = entry->command;
        if (command.has(Command::endOfList) || open.size() > deepestMenu)
            return;
        // Reads at most 27 characters, so a label without a terminator still ends inside its
        // entry.
        const std::string label(entry->label, strnlen(entry->label, sizeof(entry->label) - 1));
        const AM_Menu::Label kind =
            command.has(Command::untranslated) ? AM_Menu::verbatim : AM_Menu::translated;
        if (command.has(Command::separator))
            open.back()->addSeparator();
        else if (command.has(Command::opensSubMenu))
            open.push_back(&open.back()->addSubMenu(label, kind));
        else
            open.back()->addAction(label, kind, std::bind_front(callback, command, label));
        // Sub-menus close after the entry has been added. The minimum keeps the caller's menu
        // open: with three open and 7 to close, only two go.
        open.resize(open.size() - std::min<std::size_t>(command.numClosed(), open.size() - 1));
    }
}

void callCommand(AM_ViewControl& control, int port, Command command, std::string_view label) {
    const auto complain = [&](std::string_view reason) {
        AM_STD::trace("ERROR:[callCommand] Control '%s' called for Command %d:%d:'%s', %s.",
                      control.getName(), command.code(), command.argument(), label, reason);
    };
    const ParamInfo* parameter = control.getParamInfo(port);
    if (!parameter)
        complain("but port not set");
    else if (parameter->kind != ParamKind::complex)
        complain("but connected parameter is not complex");
    else if (const int size = AM_PixelRect::truncate(parameter->maxValue); size != sizeof(Command))
        complain(
            AM_STD::toText("size of complex parameter is %d, expected %d", size, sizeof(Command)));
    else
        control.sendParameterValue(port, AM_PortValue::record(command));
}

}  // namespace AM_Commands
