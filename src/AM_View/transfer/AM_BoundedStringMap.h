// A small dictionary of texts that a control keeps inside one text parameter.
#pragma once

#include <cstddef>
#include <map>
#include <string>
#include <string_view>
#include <vector>

// Its text form is "key>value:key>value" in key order, with "\>" and "\:" inside keys and values.
class AM_BoundedStringMap {
public:
    explicit AM_BoundedStringMap(std::size_t maximum) : maximum_(maximum) {}

    std::string toString() const;
    // Replaces all entries. Malformed ones are traced and skipped.
    void fromString(std::string_view text);

    // A new key is traced and dropped when the map is full.
    void set(const std::string& key, std::string value);
    void remove(const std::string& key) { entries_.erase(key); }
    // Null when the key is missing.
    const std::string* find(const std::string& key) const;
    bool containsValue(std::string_view value) const;
    std::vector<std::string> keys() const;

private:
    void parseEntry(std::string_view entry);

    std::map<std::string, std::string> entries_;
    std::size_t maximum_;
};
