// What objects tell each other: a record of its own type for each message, with a number and data.
#pragma once

#include <concepts>
#include <cstdint>

// A message without data:
//
//   using AM_Message_ResetModLanes = AM_Notice<32>;
//
// One with data names its number itself:
//
//   struct AM_Message_PresetVersion {
//       static constexpr uint32_t number = 99;
//       uint32_t version;
//   };
//
// The build checks that no two have the same number.
template <uint32_t messageNumber>
struct AM_Notice {
    static constexpr uint32_t number = messageNumber;
};

template <typename Record>
concept AM_MessageRecord = std::same_as<decltype(Record::number), const uint32_t>;

// Any such record, for as long as it is being delivered.
class AM_Message {
public:
    template <AM_MessageRecord Record>
    AM_Message(const Record& record) : number_(Record::number), record_(&record) {}

    template <AM_MessageRecord... Records>
    bool is() const {
        return ((number_ == Records::number) || ...);
    }
    // Null for any other message.
    template <AM_MessageRecord Record>
    const Record* as() const {
        return is<Record>() ? static_cast<const Record*>(record_) : nullptr;
    }

private:
    uint32_t number_;
    const void* record_;
};
