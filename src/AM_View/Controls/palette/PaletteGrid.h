// The places that the cells of one group have taken while a palette is laid out.
#pragma once

#include "Platform/AM_Geometry.h"

#include <vector>

class PaletteGrid {
public:
    // With a band of several rows, cells fill it column by column.
    PaletteGrid(int columns, int band) : columns_(columns), band_(band) {}

    // Takes and answers a free area, in columns and rows.
    AM_PixelRect place(int columnSpan, int rowSpan);
    // Of the first column, and of the first row.
    int countUsedRows() const;
    int countUsedColumns() const;

private:
    bool isFree(const AM_PixelRect& area) const;
    AM_PixelRect findPlace(int width, int height) const;

    int columns_;
    int band_;
    std::vector<bool> taken_;  // row by row
};
