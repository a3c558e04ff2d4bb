/*
 * Turns descriptions of modules into engine modules that hold the described parameters.
 * makeProduct hands out a callback, which asks each family for its descriptions and passes them on
 * to addModule. A module sizes the buffers of its complex parameters once, when it is built, and
 * then gives out pointers straight into them.
 */
#include "support/gallery/Gallery.h"

#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/modules/AM_AudioObject.h"

namespace {

class KeepingModule : public AM_AudioObject {
public:
    KeepingModule(AM_AudioMan& owner, GalleryModule description)
        : AM_AudioObject(&owner, description.name), description_(std::move(description)) {
        // The member is read here because the argument has been moved from.
        setParameterTable(description_.parameters);
        for (const ParamInfo& parameter : description_.parameters) {
            // Contents longer than the parameter are cut to its size.
            if (parameter.kind == ParamKind::complex)
                contentOf(parameter).resize(static_cast<std::size_t>(parameter.maxValue));
        }
    }

    void* getParameterPointer(uint32_t index) override {
        const std::vector<ParamInfo>& parameters = description_.parameters;
        if (index < parameters.size() && parameters[index].kind == ParamKind::complex)
            return contentOf(parameters[index]).data();
        return AM_AudioObject::getParameterPointer(index);
    }

private:
    std::vector<std::byte>& contentOf(const ParamInfo& parameter) {
        // A parameter without contents gets an empty entry here, which the constructor then fills
        // with zeros.
        return description_.contents[parameter.shortName];
    }

    GalleryModule description_;
};

void addGalleryModules(AM_AudioMan& engine) {
    for (const GalleryFamily* family : Gallery::getFamilies()) {
        for (GalleryModule& module : family->describeModules())
            Gallery::addModule(engine, std::move(module));
    }
}

}  // namespace

void Gallery::addModule(AM_AudioMan& engine, GalleryModule module) {
    engine.addModule(new KeepingModule(engine, std::move(module)));
}

ProductExtension Gallery::makeProduct() {
    return {.addModules = addGalleryModules, .numPadAxes = 8, .targetsPerAxis = 8};
}
