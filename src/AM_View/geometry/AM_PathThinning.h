// Takes the points out of a path that nobody would miss. All work in place.
#pragma once

#include "AM_View/geometry/AM_Path.h"

// For lines: drops the points that lie closer than the tolerance to the line through the points
// that stay (Douglas-Peucker). Points before `start` and the ends of every sub-path stay.
void reducePoints(AM_Path& path, float tolerance, std::size_t start = 0);

// For polygons: also drops points within the tolerance of their predecessor, and sub-paths that
// are left with fewer than three. A tolerance of 0 changes nothing.
void simplifyPolygons(AM_Path& path, float tolerance);

// For one polyline, in one pass: drops spikes that return to where they began, and points that lie
// too near to the last one kept or to the line from there to their successor. The ends stay.
void optimizePath(AM_Path& path, float minimumDistance, float maximumDeviation);
