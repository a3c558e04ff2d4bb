// A map from text keys to values of any type that objects carry for their owners.
#pragma once

#include <any>
#include <map>
#include <string>
#include <string_view>
#include <utility>

// Copying copies every entry.
class AM_UserDataMixIn {
public:
    void setUserData(std::string key, std::any value) {
        userData_.insert_or_assign(std::move(key), std::move(value));
    }
    bool hasUserData(std::string_view key) const { return userData_.find(key) != userData_.end(); }

    // The value, or null when the key is missing or holds another type.
    template <typename T>
    const T* getUserData(std::string_view key) const {
        auto entry = userData_.find(key);
        return entry == userData_.end() ? nullptr : std::any_cast<T>(&entry->second);
    }

    // Empty when the key is missing or holds no text.
    std::string getUserDataString(std::string_view key) const {
        const std::string* text = getUserData<std::string>(key);
        return text ? *text : std::string();
    }

private:
    std::map<std::string, std::any, std::less<>> userData_;
};
