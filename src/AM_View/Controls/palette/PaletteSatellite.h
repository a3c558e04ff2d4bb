// Shows one group of a palette in another palette.
#pragma once

#include "AM_View/Controls/palette/iPaletteClient.h"

// The source owns it. Its cells are copies, whose tools run in the source's client.
class PaletteSatellite : public iPaletteClient {
public:
    PaletteSatellite(AM_View_Palette& source, int group, std::string groupName);

    int getGroup() const { return group_; }
    void updateItems() override;
    void executeTool(int id, int value) override;

private:
    AM_View_Palette& source_;
    int group_;
};
