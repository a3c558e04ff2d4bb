// What a skin says about the preferences page: its groups, its wording and what it leaves out.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

class PreferencesArrangement {
public:
    struct Group {
        std::string name;
        std::vector<std::string> sections;
    };
    using Writer = std::function<void(std::string_view name, const std::string& value)>;

    // False for a record that is none of the arrangement's.
    bool read(std::string_view name, std::string_view value);
    void write(const Writer& writeRecord) const;

    const std::vector<Group>& getGroups() const { return groups_; }
    bool isGroupIgnored(std::string_view section) const;
    bool isPreferenceIgnored(std::string_view key) const;
    // Without a name of the skin's, the key and the value themselves.
    std::string_view getDisplayName(std::string_view key) const;
    std::string_view getValueDisplayName(std::string_view key, std::string_view value) const;

private:
    struct Renaming {
        std::string key;
        std::string value;  // empty for the name of a preference
        std::string display;
    };
    using Renamings = std::vector<Renaming>;

    static const Renaming* find(const Renamings& list, std::string_view key,
                                std::string_view value);
    static void rename(Renamings& list, Renaming renaming);
    void addToGroup(const std::string& section, const std::string& groupName);

    std::vector<Group> groups_;
    Renamings displayNames_;
    Renamings valueDisplayNames_;
    std::vector<std::string> ignoredSections_;
    std::vector<std::string> ignoredKeys_;
};
