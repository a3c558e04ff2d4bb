// An editor on the test product: with a page of the gallery, or with a skin of the test's own.
#pragma once

#include "support/editor/EditorRig.h"
#include "support/gallery/Gallery.h"

class GalleryRig : public EditorRig {
public:
    // The lines stand on a page of the gallery's size.
    explicit GalleryRig(const std::string& lines, RigOptions options = {});
    explicit GalleryRig(const GalleryFamily& family, RigOptions options = {})
        : GalleryRig(family.makePage(), std::move(options)) {}

    // As the module does.
    void setMeter(std::string_view name, float value);

    // Complex parameters, on the engine's side. Fewer bytes than the parameter has leave its rest.
    std::vector<std::byte> getBytes(std::string_view name);
    void setBytes(std::string_view name, std::span<const std::byte> bytes);
    template <typename Record>
    Record getRecord(std::string_view name) {
        return AM_PortValue::block(getBytes(name)).as<Record>().value();
    }
    template <typename Record>
    void setRecord(std::string_view name, const Record& record) {
        setBytes(name, bytesOf(record));
    }

    // The whole state, as the host stores it.
    std::string getState();
    void setState(const std::string& state);
    void undo();
    void redo();
};
