// The finished polygons of one figure of a vector graphic, for the sizes and values drawn last.
#pragma once

#include "AM_View/geometry/AM_Path.h"

#include <algorithm>

// A polygon lies relative to its graphic's corner, so one serves all controls of a size. Once the
// cache is full, a new polygon takes over the storage of the one that was used longest ago.
class AM_PolygonCache {
public:
    static constexpr std::size_t capacity = 8;

    // All that the polygon depends on.
    struct Key {
        vec2 scale;   // from the drawing's units to the editor's
        vec2 offset;  // of the drawing from the corner
        float strokeScale = 1.0f;
        float value = 0.0f;
        bool isStroke = false;
        float pixelsPerUnit = 1.0f;  // the context's scale
        float tolerance = 0.0f;

        bool operator==(const Key&) const = default;
    };

    // For a key that isn't kept, `finish` is called to replace the points of the path it is given.
    template <typename Finish>
    const AM_Path& get(const Key& key, Finish finish) {
        auto entry = std::ranges::find(entries_, key, &Entry::key);
        if (entry == entries_.end()) {
            entries_.resize(std::min(entries_.size() + 1, capacity));
            entry = entries_.end() - 1;
            finish(entry->polygon);
            entry->key = key;
        }
        std::rotate(entries_.begin(), entry, entry + 1);
        return entries_.front().polygon;
    }

private:
    struct Entry {
        Key key;
        AM_Path polygon;
    };

    std::vector<Entry> entries_;  // the latest first
};
