// WriteParameterLists SUPPORT: writes each edition's list of automatable parameters into that
// folder.
#include "Projects/Vantor/editions/PublicParameters.h"

#include <filesystem>
#include <fstream>
#include <iostream>

namespace {

struct ListFile {
    const char* edition;
    Edition code;
};
constexpr ListFile files[] = {{"Vantor-1", Edition::vantor1},
                              {"Vantor-5", Edition::vantor5},
                              {"Vantor-1M", Edition::vantor1M}};

}  // namespace

int main(int count, char** arguments) {
    if (count != 2)
        return 2;
    const std::filesystem::path support = arguments[1];
    std::filesystem::create_directories(support);
    for (const auto& [edition, code] : files) {
        const std::string name = std::string("com.") + productMaker + "." + edition;
        std::ofstream stream(support / (name + ".publicparams.txt"), std::ios::binary);
        stream << listPublicParameters(code);
        if (!stream.flush()) {
            std::cerr << support << ": error: can't write " << name << "\n";
            return 1;
        }
    }
}
