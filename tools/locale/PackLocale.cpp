// Packs the languages of a source folder into locale archives; the build runs it.
#include "AM_View/dialogs/AM_LocaleSource.h"

#include <iostream>

// Mistakes that leave the English archive usable, such as a key in two files, are only printed.
int main(int numArguments, char** arguments) {
    if (numArguments != 3) {
        std::cerr << "usage: PackLocale SOURCE-FOLDER LOCALE-FOLDER\n";
        return 2;
    }
    const std::filesystem::path localeFolder = arguments[2];
    const auto english = localeFolder / ("en" + std::string(AM_LocaleSource::archiveExtension));
    std::filesystem::create_directories(localeFolder);
    std::filesystem::remove(english);
    std::cerr << AM_LocaleSource::joinErrors(AM_LocaleSource::compile(arguments[1], localeFolder));
    return std::filesystem::exists(english) ? 0 : 1;
}
