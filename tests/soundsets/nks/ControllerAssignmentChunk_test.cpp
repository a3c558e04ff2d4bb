// Pages of knobs as an NKS controller reads them.
#include "soundsets/nks/ControllerAssignmentChunk.h"

#include "AudioModulesFrame/basics/AM_Types.h"
#include "soundsets/nks/AM_Exception.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace ControllerAssignmentChunk_test {

using Layout = std::vector<AM_ControllerLayoutPage>;

ParamInfo makeParameter(int32_t publishedIndex) {
    ParamInfo info;
    info.publishedIndex = AM_HostIndex(publishedIndex);
    return info;
}
const ParamInfo cutoff = makeParameter(300);
const ParamInfo unpublished = makeParameter(-1);

AM_ControllerLayoutPage makePage(const std::vector<AM_ControllerLayoutPageSection>& sections) {
    AM_ControllerLayoutPage page("Page");
    for (const AM_ControllerLayoutPageSection& section : sections)
        page.addSection(section);
    return page;
}

std::string pack(const Layout& layout) {
    return ControllerAssignmentChunk(layout).pack();
}

TEST(ControllerAssignmentChunk, FillsEightKnobsAndNamesEachSectionOnce) {
    const auto document = nlohmann::ordered_json::from_msgpack(
        pack({makePage({{"Filter", {{"", nullptr}, {"Cutoff", &cutoff}, {"Again", &cutoff}}},
                        {"Other", {{"Hidden", &unpublished}}}}),
              makePage({})}));
    ASSERT_EQ(document.at("ni8").size(), 2u);
    EXPECT_EQ(document["ni8"][1].size(), 8u);
    std::vector<std::string> knobs;
    for (const auto& knob : document["ni8"][0])
        knobs.push_back(knob.dump());
    const std::string filler = R"({"name":"unassigned"})";
    EXPECT_THAT(
        knobs,
        testing::ElementsAre(
            R"({"name":"unset","autoname":false,"vflag":false})",
            R"({"id":300,"name":"Cutoff","section":"Filter","autoname":false,"vflag":false})",
            R"({"id":300,"name":"Again","autoname":false,"vflag":false})",
            R"({"id":-1,"name":"Hidden","section":"Other","autoname":false,"vflag":false})", filler,
            filler, filler, filler));
}

TEST(ControllerAssignmentChunk, RefusesWhatControllersCannotShow) {
    const auto makeSection = [](const char* name, size_t numKnobs) {
        return AM_ControllerLayoutPageSection{
            name, std::vector<AM_ControllerLayoutParameter>(numKnobs, {"Cutoff", &cutoff})};
    };
    EXPECT_THROW(pack({}), ValueNotSetException);
    EXPECT_NO_THROW(pack({makePage({makeSection("A", 4), makeSection("B", 4)})}));
    EXPECT_THROW(pack({makePage({makeSection("A", 4), makeSection("B", 5)})}),
                 IndexOutOfBoundsException);
    EXPECT_THROW(pack({makePage({makeSection("A", 2), makeSection("A", 2)})}),
                 NotStandardConformException);
    EXPECT_NO_THROW(pack({makePage({makeSection("A", 2), makeSection("B", 1), makeSection("A", 2)}),
                          makePage({makeSection("A", 2)})}));
}

}  // namespace ControllerAssignmentChunk_test
