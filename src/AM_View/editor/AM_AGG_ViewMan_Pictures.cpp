// Makes graphics of the files in a skin's folder of images.
//
//   Images/<picture>                         of no group
//   Images/Controls/<picture>                of the group that the folder is named after
//   Images/Animations/<strip>/<frame>        one graphic for the strip; "Stickers" likewise
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_View/editor/AM_AGG_ViewMan.h"
#include "AM_View/graphics/AM_GraphicFactory.h"
#include "AM_View/graphics/AM_MultiFrameGraphic.h"
#include "AM_View/manager/AM_ViewPaths.h"
#include "AM_View/manager/AM_ViewResources.h"

#include <algorithm>
#include <set>

namespace {

class PictureScan {
public:
    PictureScan(AM_ViewMan& viewMan, uint32_t theme)
        : viewMan_(viewMan), theme_(static_cast<int>(theme)) {}

    void scanFolder(const std::filesystem::path& folder, AM_GraphicPath group, int depth) {
        std::error_code unresolved;
        if (!visited_.insert(std::filesystem::canonical(folder, unresolved)).second)
            return;  // a link has led back to it
        const bool holdsStrips = depth == 1 && (group == AM_GraphicPath::animations ||
                                                group == AM_GraphicPath::stickers);
        for (const std::filesystem::path& entry : AM_FilesystemSupport::list(folder, true, true)) {
            std::error_code error;
            if (!std::filesystem::is_directory(entry, error)) {
                if (auto picture = makePicture(entry, group))
                    viewMan_.resources().registerGraphic(std::move(picture));
            } else if (holdsStrips) {
                scanStrip(entry, group);
            } else if (depth < maximumDepth) {
                scanFolder(entry, groupOf(entry), depth + 1);
            }
        }
    }

private:
    static constexpr int maximumDepth = 4;

    static AM_GraphicPath groupOf(const std::filesystem::path& folder) {
        return static_cast<AM_GraphicPath>(
            AM_ViewResources::findGraphicPath(folder.filename().string()));
    }

    void scanStrip(const std::filesystem::path& folder, AM_GraphicPath group) {
        auto strip = std::make_unique<AM_MultiFrameGraphic>(&viewMan_.resources(), theme_);
        strip->nameAfterFile(folder.filename().string());
        strip->setPath(group);
        for (const std::filesystem::path& file : listFrames(folder)) {
            if (auto frame = makePicture(file, group))
                strip->adopt(std::move(frame));
        }
        viewMan_.resources().registerGraphic(std::move(strip));
    }

    // A theme may replace some frames of a strip that ships, and gets the others from there. One
    // that has frames of its own names is another strip.
    std::vector<std::filesystem::path> listFrames(const std::filesystem::path& folder) const {
        std::vector<std::filesystem::path> frames = listPictures(folder);
        const auto images = viewMan_.paths().getPath(AM_PathKind::images);
        if (theme_ == 0 || !images)
            return frames;
        const std::vector<std::filesystem::path> shipped =
            listPictures(*images / folder.parent_path().filename() / folder.filename());
        const auto isAmong = [](const auto& files, const std::filesystem::path& file) {
            return std::ranges::any_of(
                files, [&](const auto& other) { return other.stem() == file.stem(); });
        };
        std::vector<std::filesystem::path> missing;
        std::ranges::copy_if(shipped, std::back_inserter(missing),
                             [&](const auto& file) { return !isAmong(frames, file); });
        if (std::ranges::all_of(frames, [&](const auto& file) { return isAmong(shipped, file); }))
            std::ranges::move(missing, std::back_inserter(frames));
        return frames;
    }

    static std::vector<std::filesystem::path> listPictures(const std::filesystem::path& folder) {
        std::vector<std::filesystem::path> files = AM_FilesystemSupport::list(folder, false, true);
        std::erase_if(files, [](const auto& file) { return !isPictureFile(file); });
        return files;
    }

    std::unique_ptr<AM_Graphic> makePicture(const std::filesystem::path& file,
                                            AM_GraphicPath group) {
        std::unique_ptr<AM_Graphic> picture =
            createGraphicFromFile(file, &viewMan_.resources(), theme_);
        if (picture)
            picture->setPath(group);
        return picture;
    }

    AM_ViewMan& viewMan_;
    int theme_;
    std::set<std::filesystem::path> visited_;
};

}  // namespace

void AM_AGG_ViewMan::scanPictures(const path& folder, uint32_t theme) {
    std::error_code error;
    if (std::filesystem::is_directory(folder, error))
        PictureScan(*this, theme).scanFolder(folder, AM_GraphicPath::none, 0);
}
