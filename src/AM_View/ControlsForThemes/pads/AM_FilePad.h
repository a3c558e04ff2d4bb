// Takes the paths of wave files, dropped, pasted or picked, into up to eight text parameters.
#pragma once

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/transfer/AM_DragDrop.h"

// Its colour tells whether it has taken a path, and during a drag whether it would.
class AM_FilePad : public AM_ViewControl, public AM_DragDrop::Receiver {
public:
    static const AM_ControlType type;

    AM_FilePad(AM_ViewMan& viewMan, const AM_Rect& bounds);

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;

    AM_DragDrop::DropDescription getDropDescription(AM_DragDrop::Session& session) override;
    void dragLeave(AM_DragDrop::Session& session) override;
    bool performDrop(AM_DragDrop::Session& session) override;

private:
    enum class SampleFolder { unused, flat };
    enum class Hover { none, accepted, refused };

    int choosePort() const;
    // False for a path that the parameter can't hold whole.
    bool takePath(const std::filesystem::path& file);
    void clear();
    void pickFile();
    void addSampleItems(AM_Menu::Menu& menu);
    void setHover(Hover hover);

    SampleFolder sampleFolder_;
    Hover hover_ = Hover::none;
    std::string path_;  // the last that was taken
};
