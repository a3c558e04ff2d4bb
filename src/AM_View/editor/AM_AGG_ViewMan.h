// The GUI manager that ships: it has pixels, a window, and knows all controls and preset lists.
#pragma once

#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/manager/AM_ViewMan.h"

class AM_AGG_ViewMan : public AM_ViewMan {
public:
    using AM_ViewMan::AM_ViewMan;
    ~AM_AGG_ViewMan() override;

    void initialize(AM_Rect& editorRect) override;
    void attachWindow(AM_Display* display, AM_Window* window) override;

    AM_Context* getContext() override { return &context_; }
    std::unique_ptr<AM_Context> createContext(const AM_Rect& size) override;

    std::unique_ptr<iPresetList> createPresetList(const PresetListRequest& request) override;
    std::span<const AM_ControlTableRow> getBuiltInControlTypes() const override;
    void collectBrowserPreferences(std::vector<const PreferenceDescriptor*>& list) override;
    std::unique_ptr<iArchiveReceiver> createArchiveReceiver(AM_DragDrop::Session& drag) override;
    void scanPictures(const path& folder, uint32_t theme) override;

private:
    AM_AGG_Context context_;
};
