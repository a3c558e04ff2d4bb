// Finding a product's menus, and their items by typing.
#include "AudioModulesFrame/description/AM_MenuRegistry.h"

#include <gtest/gtest.h>

namespace AM_MenuRegistry_test {

TEST(MenuRegistry, findsTheListOfAProductElseTheCommonOne) {
    AM_MenuRegistry::registerMenu("Sources", "", {{1, "common"}});
    AM_MenuRegistry::registerMenu("Sources", "One", {{2, "own"}});
    AM_MenuRegistry::registerMenu("Other", "One", {{3, "other"}});
    const auto firstItem = [](const char* key, const char* product) {
        const auto* menu = AM_MenuRegistry::findMenu(key, product);
        return menu ? menu->items[0].value : 0;
    };
    EXPECT_EQ(firstItem("Sources", "One"), 2);
    EXPECT_EQ(firstItem("Sources", "Two"), 1);
    EXPECT_EQ(firstItem("Sources", ""), 1);
    EXPECT_EQ(firstItem("Other", ""), 0);
}

TEST(MenuRegistry, findsItemsByTyping) {
    const AM_MenuRegistry::Entry menu{"",
                                      "",
                                      {{1, "Key Follow + PB"},
                                       {2, "Key Follow"},
                                       {3, "Mod Wheel"},
                                       {4, "Control A"},
                                       {5, "Control B"}}};
    const auto find = [&](const char* text) {
        const auto* item = AM_MenuRegistry::findItem(menu, text);
        return item ? item->value : 0;
    };
    EXPECT_EQ(find("mw"), 3);
    EXPECT_EQ(find("C"), 4);
    EXPECT_EQ(find("cb"), 5);
    EXPECT_EQ(find("key follow"), 2) << "the whole name beats the beginning of another";
    EXPECT_EQ(find("x"), 0);
    EXPECT_EQ(find("wheel"), 0);
}

}  // namespace AM_MenuRegistry_test
