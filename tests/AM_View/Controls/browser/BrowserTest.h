// What the browser's tests share: the shipped skin over a small library, worked with the mouse.
#pragma once

#include "AM_View/Controls/browser/AM_View_PresetManager.h"
#include "AM_View/Controls/browser/AM_View_PresetSelector.h"
#include "AM_View/Controls/browser/TagChip.h"
#include "presets/lists/ListTest.h"
#include "presets/lists/ShownPresets.h"

class BrowserTest : public ListTest {
protected:
    explicit BrowserTest(const std::optional<std::string>& skin = EditorRig::shippedSkin)
        : ListTest(skin) {}

    void browse() {
        open();
        rig.click("Browse presets");
        rig.tick();
    }
    // "User/Many/Sound 1" and so on; all sound alike.
    void addMany(int count) {
        const std::string state = stateWith(5);
        for (int number = 1; number <= count; ++number)
            writeText(path("User/Many/Sound " + std::to_string(number) + ".qpf"), state);
    }

    AM_View_PresetSelector& selector(std::string_view name = "_PresetSelectorView") {
        return rig.control<AM_View_PresetSelector>(name);
    }
    AM_View_PresetManager& tree(std::string_view name = "_PresetManagerView") {
        return rig.control<AM_View_PresetManager>(name);
    }
    Texts rows() { return keysOf(list().shown().getDisplayedItems()); }
    Texts selected() {
        Texts names;
        for (const Path& file : list().shown().getSelection())
            names.push_back(file.stem());
        return names;
    }

    vec2 row(std::string_view name, std::string_view view = "_PresetSelectorView") {
        const auto& items = selector(view).getList()->shown().getDisplayedItems();
        const auto found = std::ranges::find(items, name, &PresetListItem::key);
        if (found == items.end())
            throw std::runtime_error("no row is called " + std::string(name));
        return selector(view).getItemRect(static_cast<int>(found - items.begin())).centre();
    }
    // Opens the branches above it by their triangles, and scrolls to it.
    vec2 folderRow(std::string_view place) {
        const DbPath wanted(place);
        if (!tree().getFolderRect(wanted))
            rig.click(triangle(wanted.parent().text()));
        for (int step = 0; step < 100; ++step) {
            const vec2 centre = tree().getFolderRect(wanted).value().centre();
            if (tree().getBounds().contains(centre))
                return centre;
            rig.wheel(tree(), centre.y < tree().getBounds().y ? 1 : -1);
        }
        throw std::runtime_error("the wheel doesn't reach " + std::string(place));
    }
    vec2 triangle(std::string_view place) {
        const auto depth = static_cast<float>(folder(place).getDepth());
        return {tree().getBounds().x + 16 * depth - 6, folderRow(place).y};
    }

    std::vector<TagChip*> chips(std::string_view parent) {
        std::vector<TagChip*> found;
        rig.control(parent).forEachControl([&](AM_ViewControl& control) {
            if (auto* chip = dynamic_cast<TagChip*>(&control))
                found.push_back(chip);
        });
        return found;
    }
    TagChip& chip(std::string_view label, std::string_view parent = "_TagFilterView") {
        for (TagChip* each : chips(parent))
            if (each->label == label)
                return *each;
        throw std::runtime_error("no chip is called " + std::string(label));
    }
    std::string textOf(std::string_view label, std::string_view parent = "Preset browser") {
        auto* found = rig.control(parent).getFirstControl()->findByName(label);
        return std::string(dynamic_cast<AM_ViewControl&>(*found).getLabelText().value());
    }

    void choose(const RigSpot& spot, std::string entry, unsigned modifiers = 0) {
        rig.user().choose(std::move(entry));
        rig.rightClick(spot, modifiers);
        rig.tick();
    }
    void searchFor(std::string text) {
        rig.user().type(std::move(text));
        rig.click("_SearchTextInput");
        rig.tick(2);
    }
};
