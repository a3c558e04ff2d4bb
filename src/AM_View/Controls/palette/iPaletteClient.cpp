/*
 * Unlinks a client from its palette on destruction and passes refreshes on; without a palette,
 * neither does anything.
 */
#include "AM_View/Controls/palette/iPaletteClient.h"

#include "AM_View/Controls/palette/AM_View_Palette.h"

iPaletteClient::~iPaletteClient() {
    if (palette_)
        palette_->connectClient(*this, false);
}

void iPaletteClient::refreshPalette() {
    if (palette_)
        palette_->setupItems();
}
