// The list of all types of control in docs/skins.md.
#include "AM_View/editor/AM_ControlTypes.h"

#include "support/TestFiles.h"

#include <gtest/gtest.h>
#include <map>
#include <regex>

namespace AM_ControlTypes_test {

using Path = std::filesystem::path;

const Path source = VANTOR_SOURCE;

// That which gives the source its name, also where the source is a part of several, such as
// "AM_View_Knob_Mouse.cpp". Without one it's the first that the source includes.
Path findHeader(const Path& file, const std::string& text) {
    std::string stem = file.stem();
    for (size_t end = stem.size(); end != stem.npos; end = stem.rfind('_')) {
        stem.resize(end);
        if (exists(file.parent_path() / (stem + ".h")))
            return file.parent_path() / (stem + ".h");
    }
    std::smatch include;
    std::regex_search(text, include, std::regex("#include \"(.*)\""));
    return source / "src" / include.str(1);
}

std::string readFirstComment(const Path& header) {
    std::istringstream lines(readText(header));
    std::string comment;
    for (std::string line; std::getline(lines, line) && line.starts_with("// ");)
        comment += line.substr(comment.empty() ? 3 : 2);
    return comment;
}

std::map<std::string, Path> findHeadersOfTypes() {
    std::map<std::string, Path> headers;
    const std::regex definition(R"(const AM_ControlType [^;"]*"([^"]*)\")");
    for (const auto& entry :
         std::filesystem::recursive_directory_iterator(source / "src/AM_View")) {
        if (entry.path().extension() != ".cpp")
            continue;
        const std::string text = readText(entry.path());
        for (std::sregex_iterator type(text.begin(), text.end(), definition), end; type != end;
             ++type)
            headers[type->str(1)] = findHeader(entry.path(), text);
    }
    return headers;
}

// Types that share a header share a line.
std::string listControls() {
    struct Line {
        AM_ControlCategory category;
        Path header;
        std::string names;
    };
    std::map<std::string, Path> headers = findHeadersOfTypes();
    std::vector<Line> lines;
    for (const auto& [type, category] : builtInControlTypes()) {
        const std::string name(type->name);
        const auto line = std::ranges::find(lines, headers[name], &Line::header);
        if (line == lines.end())
            lines.push_back({category, headers[name], name});
        else
            line->names += ", " + name;
    }

    // The sub-menus of "create control".
    std::map<AM_ControlCategory, std::string> titles{
        {AM_ControlCategory::browsing, "Browsing"},
        {AM_ControlCategory::curves, "Curves and Graphs"},
        {AM_ControlCategory::layout, "Layout"},
        {AM_ControlCategory::other, "Other"},
        {AM_ControlCategory::uiEditor, "UI Editor"}};
    std::string list;
    for (const auto& [category, header, names] : lines) {
        if (const std::string title = std::exchange(titles[category], ""); !title.empty())
            list += "| ***" + title + "*** | |\n";
        list += "| " + names + " | " + readFirstComment(header) + " |\n";
    }
    return list;
}

TEST(ControlTypes, AreListedForThemesWithTheFirstCommentsOfTheirHeaders) {
    const std::string text = readText(source / "docs/skins.md");
    const std::string head = "| Control | What it is for |\n| --- | --- |\n";
    const size_t start = text.find(head) + head.size();
    const std::string list = listControls();
    EXPECT_TRUE(text.substr(start).starts_with(list + "\n")) << "It must be:\n\n" << head << list;
}

}  // namespace AM_ControlTypes_test
