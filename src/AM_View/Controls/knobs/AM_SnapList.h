// The named places at which a module lets its slider snap.
#pragma once

#include "AM_View/core/AM_Port.h"

#include <string>

class AM_SnapList {
public:
    // As the engine writes it.
    struct Record {
        struct Entry {
            float position;  // 0..1
            char label[20];
        };
        Entry entries[16];
        uint64_t count;
    };
    static_assert(sizeof(Record) == 392);

    struct Point {
        float position;
        std::string label;
    };

    // A value that is no such record leaves the list as it is.
    void read(const AM_PortValue& value);
    // In rising order.
    const std::vector<Point>& getPoints() const { return points_; }
    // The nearest of the points and of the ends, 0 and 1. Without any point the position stays.
    float snap(float position) const;

private:
    std::vector<Point> points_;
};
