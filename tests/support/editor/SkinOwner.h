// An owner of colours and graphics that needs no editor, and that hears what controls would hear.
#pragma once

#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_GuiMessages.h"

#include <sstream>

// Stands in for the editor as the owner that colours and graphics ask for ids, colours and gamma.
// Objects passed to keep() belong to an inner object and live as long as the owner; colours are
// looked up among them by name. What they report back is left in public fields, a count of graphic
// changes and the last shown text, for a test to read.
class SkinOwner : public iView_Owner, public AM_Object {
public:
    SkinOwner() {
        addTypeFlags(AM_TYPE_ViewControl);
        setHost(&host_);
        objects_.setHost(&host_);
    }
    // Members are destroyed before the base class, so the base must let go of host_ while it still
    // exists.
    ~SkinOwner() override { setHost(nullptr); }

    template <typename Object>
    Object& keep(std::unique_ptr<Object> object) {
        return objects_.adopt(std::move(object));
    }
    AM_Colour& addColour(std::string_view name, uint32_t rgba) {
        return keep(std::make_unique<AM_Colour>(this, name, rgba));
    }
    // What the kept objects write into a script.
    std::string writeRecords() {
        std::ostringstream script;
        sendMessage(0, AM_Message_OutputRecord{script});
        return script.str();
    }

    AM_ViewMan* asViewMan() override { return nullptr; }
    // Counts before returning, so the first id is 1.
    uint32_t newObjectId() override { return ++lastId_; }
    AM_Colour* findColour(std::string_view name) override {
        // The cast gives null when the object of that name isn't a colour.
        return dynamic_cast<AM_Colour*>(objects_.findByName(name));
    }
    int getGraphicsGamma() const override { return gammaIndex; }
    bool getForceAlpha() const override { return false; }
    void showShapeParameter(std::string_view label, std::string_view valueText) override {
        shownText = std::string(label) + " " + std::string(valueText);
    }
    void showShapeDetail(std::string_view label, std::string_view valueText) override {
        showShapeParameter(label, valueText);
    }
    void receiveMessage(AM_Object*, AM_Message message) override {
        // Adds 1 for a changed graphic and 0 for other messages.
        graphicChanges += message.is<AM_Message_GraphicChanged>();
    }

    int gammaIndex = 2;
    int graphicChanges = 0;
    std::string shownText;

private:
    // Declared before objects_, so it is destroyed after the objects that are hosted by it.
    AM_ObjectHost host_{64};
    AM_GuiObject objects_;
    uint32_t lastId_ = 0;
};
