// A graphic made from SVG text, whose colours a skin can replace.
#pragma once

#include "AM_View/graphics/AM_PolygonCache.h"
#include "AM_View/graphics/AM_Shape.h"
#include "AM_View/svg/AM_SvgDocument.h"

#include <filesystem>

// Neighbouring shapes of one name and look are one record; colour slot 2k is the stroke of record k
// and slot 2k + 1 its fill. A record with "morph" in its name is drawn between two of its paths,
// as the value says.
class AM_View_SVG : public AM_Shape {
public:
    // Named like the file, with its extension. Without records if the file can't be read.
    AM_View_SVG(iView_Owner* owner, const std::filesystem::path& file, int themeIndex);
    // Free-standing, named "tmp".
    explicit AM_View_SVG(std::string_view text);

    // New content; parameters and colour slots stay.
    void loadText(std::string_view text);
    // The records. extractCurve() of AM_SvgCurves.h makes a curve of them.
    const AM_SvgDocument& getDocument() const { return document_; }
    // Only that record is drawn, with the first two colour slots; -1 for all.
    void setDrawOnePath(int index) { onlyRecord_ = index; }

    std::string_view getTypeName() const override { return "scalable vector graphic"; }
    int getNumColours() const override;
    void restore() override;
    bool isColourMarked(int index) const override;
    std::string colourName(int index) const override;
    void paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) override;

protected:
    AM_Properties getOwnParameters() override;
    bool rebuild() override;

private:
    void takeDocumentSize();
    AM_PolygonCache::Key place(vec2 size) const;
    const AM_SvgShape* findRecordOfSlot(int index) const;
    bool usePaint(AM_Context& context, int slot, const AM_SvgPaint& own, float opacity);

    AM_SvgDocument document_;
    std::vector<AM_PolygonCache> polygons_;  // one for each record
    AM_SvgPaint adjustedPaint_;              // kept for its storage
    int onlyRecord_ = -1;
    vec2 border_;
    vec2 shift_;
    float flexRatio_ = 0.0f;  // anything but 0 lets the drawing stretch
};
