// A point, a direction or a colour in three dimensions.
#pragma once

#include <cmath>

// x and y as on the screen; z points at the viewer.
struct vec3 {
    float x = 0.0f;
    float y = 0.0f;
    float z = 0.0f;

    bool operator==(const vec3&) const = default;
    constexpr float operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
    constexpr vec3 operator+(vec3 other) const { return {x + other.x, y + other.y, z + other.z}; }
    constexpr vec3 operator-(vec3 other) const { return {x - other.x, y - other.y, z - other.z}; }
    constexpr vec3 operator*(float factor) const { return {x * factor, y * factor, z * factor}; }
    // Axis by axis.
    constexpr vec3 operator*(vec3 other) const { return {x * other.x, y * other.y, z * other.z}; }
    constexpr vec3& operator+=(vec3 other) { return *this = *this + other; }

    constexpr float dot(vec3 other) const { return x * other.x + y * other.y + z * other.z; }
    constexpr vec3 cross(vec3 other) const {
        return {y * other.z - z * other.y, z * other.x - x * other.z, x * other.y - y * other.x};
    }
    constexpr float lengthSquared() const { return dot(*this); }
    float length() const { return std::sqrt(lengthSquared()); }
    // Of length 1; the zero vector points at the viewer.
    vec3 normalized() const {
        return lengthSquared() > 0.0f ? *this * (1.0f / length()) : vec3{0, 0, 1};
    }
};
