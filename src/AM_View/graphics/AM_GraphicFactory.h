// Makes graphics from the records of a script and from the files of a skin.
#pragma once

#include "AM_View/graphics/AM_Graphic.h"

#include <filesystem>

// By the type of a "GRAPHIC" record; null for an unknown type and for those that come from files.
std::unique_ptr<AM_Graphic> createGraphicByType(std::string_view type, iView_Owner* owner,
                                                int themeIndex);

// By the extension.
bool isPictureFile(const std::filesystem::path& file);
// A bitmap (named without the file's extension) or an SVG (named with it); null for any other file.
std::unique_ptr<AM_Graphic> createGraphicFromFile(const std::filesystem::path& file,
                                                  iView_Owner* owner, int themeIndex);
