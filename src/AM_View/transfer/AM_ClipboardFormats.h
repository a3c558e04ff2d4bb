// Items as other programs see them: a list of files, and formats by name.
#pragma once

#include "AM_View/transfer/AM_Clipboard.h"
#include "Platform/AM_DataTransfer.h"

namespace AM_Clipboard {

// Other programs read promised files when they please, so those of a copy stay until the library's
// next copy, and those of a drag until its next drag.
enum class Transfer { copy, drag };

// The file of every item, and the texts and data of the first.
AM_DataSource addItemsToDataObject(Clipboard& content, Transfer transfer);

// Nothing for a format that isn't one of ours.
std::optional<Type> typeOfFormat(std::string_view format);
// The formats that readItemsFromDataObject can use; of several for one type, the best.
std::vector<std::string> chooseReadableFormats(std::vector<std::string> offered);
// Replaces the content: by one item for each file of a known type, else by one of all the formats.
void readItemsFromDataObject(const AM_DataOffer& offer, Clipboard& content);

}  // namespace AM_Clipboard
