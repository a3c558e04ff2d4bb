// Lists folders and follows the user through them.
#include "AM_View/prompts/AM_PromptPicker.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/AM_String.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "Platform/AM_Platform.h"
#include "Platform/XdgFolders.h"

namespace AM_Prompt {

namespace {

namespace fs = std::filesystem;

// Shows one folder at a time and ends with a chosen path or none. Every move, from a place, a row,
// the Up button or a typed path, comes to enter, which reads the folder, filters it, fills the
// list and calls showPath. Rows and items_ are filled in the same order, as are the places and
// places_, so a row's number finds its path. Confirming goes through readPath and accept to open
// or choose, and choose alone sets the answer.
constexpr vec2 pickerSize{640.0f, 432.0f};
constexpr float placesWidth = 136.0f;

// Without "..", and without a separator at the end.
fs::path tidied(const fs::path& item) {
    // Works on the text of the path only and doesn't resolve symbolic links. Since folder_ and
    // places_ both pass through here, they can be compared with ==.
    return AM_FilesystemSupport::withoutTrailingSeparator(item.lexically_normal());
}

// Folders first, and each kind in the order of a file manager.
std::vector<List::Row> readFolder(const fs::path& folder, std::error_code& error) {
    std::vector<List::Row> rows;
    // The error code forms keep an unreadable folder from throwing. If reading fails halfway, the
    // loop stops and the rows found so far are returned with the error set.
    for (fs::directory_iterator item(folder, error), end; !error && item != end;
         item.increment(error)) {
        std::error_code ignored;
        // Links are followed, so a link to a folder is listed as a folder. Broken links, sockets
        // and devices are left out.
        if (item->is_directory(ignored) || item->is_regular_file(ignored))
            rows.push_back({item->path().filename(), item->is_directory(ignored)});
    }
    std::ranges::sort(rows, [](const List::Row& first, const List::Row& second) {
        if (first.isFolder != second.isFolder)
            return first.isFolder;
        return naturalCompare(first.text, second.text) < 0;
    });
    return rows;
}

// "Sample (*.wav; *.aif)"
std::string describeFilter(const std::optional<AM_Dialog::FileFilter>& filter) {
    if (!filter)
        return {};
    std::string patterns;
    for (const std::string& extension : filter->extensions)
        patterns += (patterns.empty() ? "*" : "; *") + extension;
    return filter->name + " (" + patterns + ")";
}

}  // namespace

PickerForm::PickerForm(const Services& services, const Surroundings& surroundings,
                       AM_Dialog::PathRequest request)
    : Form(services, surroundings), request_(std::move(request)) {
    // The widgets must exist before the first enter, which uses the lists, the path box, the check
    // box and the status label.
    addWidgets();
    std::error_code ignored;
    const fs::path documents =
        AM_Platform::knownFolder(AM_Platform::KnownFolder::documents).value_or("");
    // The first of these that is a directory wins, because folder_ is no longer empty after it. A
    // start that names a file therefore falls through to the documents folder.
    for (const fs::path& start : {fs::absolute(request_.start.value_or(""), ignored), documents,
                                  AM_Platform::homeFolder(), fs::path("/")}) {
        if (folder_.empty() && AM_FilesystemSupport::isDirectory(start))
            enter(start);
    }
    // With the focus here and not in the path box, accept doesn't take the path for a typed one,
    // so a request for a folder can be confirmed at once.
    setFocus(itemList_);
    showAsDialog(pickerSize, request_.title);
}

void PickerForm::addWidgets() {
    AM_Locale& locale = services_.locale;
    const float buttonHeight = Button::sizeFor(painter(), "").y;
    const AM_Rect bottom{margin, pickerSize.y - margin - buttonHeight, placesWidth, buttonHeight};
    const float top = titleHeight + gap * 0.5f;
    const float listTop = top + rowHeight + gap;
    const auto mainColumn = [](float from, float to) {
        return AM_Rect::fromEdges(margin + placesWidth + gap, from, pickerSize.x - margin, to);
    };

    add<Button>(AM_Rect{margin, top, placesWidth, rowHeight}, locale.getString("Up"), false,
                [this] { goUp(); });
    pathBox_ = &addTextBox(mainColumn(top, top + rowHeight), "", {});
    addPlaces({margin, listTop, placesWidth, bottom.y - margin - listTop});
    // The first callback only shows the row's path, the second opens it.
    itemList_ = &add<List>(
        mainColumn(listTop, bottom.y - margin), [this](std::size_t row) { showPath(items_[row]); },
        [this](std::size_t row) { open(items_[row]); });
    // A change of the box reads the folder again, since enter drops the hidden entries for good.
    showsHidden_ = &add<CheckBox>(bottom, locale.getString("Show hidden files"), false,
                                  [this] { enter(folder_); });
    status_ = &add<Label>(mainColumn(bottom.y, bottom.bottom()), "");
    addButtonRow(
        {{locale.getString(AM_Dialog::cancelAction), false, [this] { cancel(); }},
         {locale.getString(request_.wantsFolder ? "Choose" : "Open"), true, [this] { accept(); }}},
        pickerSize);
}

void PickerForm::addPlaces(const AM_Rect& frame) {
    using AM_Platform::knownFolder;
    using enum AM_Platform::KnownFolder;
    const fs::path home = AM_Platform::homeFolder();
    // For the home /home/user this is /media/user, and /run/media/user where that is no directory.
    // If neither exists, the loop below drops the entry.
    const fs::path drives = "/media" / home.filename();
    const std::pair<const char*, std::optional<fs::path>> candidates[] = {
        {"Home", home},
        {"Desktop", knownFolder(desktop)},
        {"Documents", knownFolder(documents)},
        {"Downloads", knownFolder(downloads)},
        {"Drives",
         AM_FilesystemSupport::isDirectory(drives) ? drives : "/run" / drives.relative_path()},
        {"Computer", "/"}};

    std::vector<List::Row> rows;
    for (const auto& [name, folder] : candidates) {
        // Skips a place that is unknown, missing or already listed, for instance a desktop folder
        // that is set to the home folder itself.
        if (!folder || !AM_FilesystemSupport::isDirectory(*folder) ||
            std::ranges::count(places_, tidied(*folder)) > 0)
            continue;
        rows.push_back({services_.locale.getString(name)});
        places_.push_back(tidied(*folder));
    }
    const auto visit = [this](std::size_t row) { enter(places_[row]); };
    placeList_ = &add<List>(frame, visit, visit);
    placeList_->setRows(std::move(rows));
}

bool PickerForm::passesFilter(const path& file) const {
    const auto hasExtension = [&](const std::string& extension) {
        // The extension of a path includes its dot, so the filter's entries need theirs:
        // "take.WAV" passes ".wav" but not "wav".
        return AM_STD::equalsIgnoringCase(file.extension().string(), extension);
    };
    // A request for a folder lets no file through, and one without a filter lets every file
    // through.
    return !request_.wantsFolder &&
           (!request_.filter || std::ranges::any_of(request_.filter->extensions, hasExtension));
}

// Takes the folder by value because callers pass elements of items_ or folder_ itself, and both
// are overwritten here while the argument is still in use.
void PickerForm::enter(path folder) {
    folder_ = tidied(folder);
    std::error_code error;
    std::vector<List::Row> rows = readFolder(folder_, error);
    // Filtering comes before items_ is filled, so that the numbers of the rows and the paths
    // agree.
    std::erase_if(rows, [this](const List::Row& row) {
        return (row.text.starts_with('.') && !showsHidden_->isOn()) ||
               (!row.isFolder && !passesFilter(row.text));
    });
    items_.clear();
    for (List::Row& row : rows) {
        // The exact name goes into items_ before the row's text is cleaned for display; a path
        // built from the cleaned text might not exist.
        items_.push_back(folder_ / row.text);
        row.text = AM_Dialog::removeHiddenCharacters(row.text);
    }
    const char* remark = error ? "This folder can't be read." : "Nothing to choose here.";
    itemList_->setRows(std::move(rows), services_.locale.getString(remark));

    const auto place = std::ranges::find(places_, folder_);
    placeList_->setSelection(place == places_.end() ? -1
                                                    : static_cast<int>(place - places_.begin()));
    showPath(folder_);
}

void PickerForm::showPath(const path& item) {
    pathBox_->setText(item.native());
    // Remembered so that readPath can tell whether the user has edited the box. The status line
    // goes back to the filter, which also removes an earlier error.
    shownPath_ = item;
    status_->setText(describeFilter(request_.filter));
}

void PickerForm::goUp() {
    // A copy, since enter replaces folder_. The folder just left is then selected in its parent,
    // unless it isn't listed there, as when it is hidden or already the root.
    const path child = folder_;
    enter(folder_.parent_path());
    if (const auto row = std::ranges::find(items_, child); row != items_.end())
        itemList_->setSelection(static_cast<int>(row - items_.begin()));
}

void PickerForm::open(const path& item) {
    std::error_code ignored;
    // The item may be an element of items_, which enter clears, so nothing may read it after that
    // call. A file isn't checked against the filter, so a typed path can open one that the list
    // leaves out.
    if (AM_FilesystemSupport::isDirectory(item))
        enter(item);
    else if (!request_.wantsFolder && fs::is_regular_file(item, ignored))
        choose(item);
    else
        status_->setText(services_.locale.getString("There is no such file or folder."));
}

void PickerForm::choose(const path& item) {
    answer_ = item;
    finish();
}

// The box can't hold every name exactly, so it counts only once the user has changed it.
fs::path PickerForm::readPath() const {
    const std::string& typed = pathBox_->getText();
    if (typed == AM_Dialog::removeHiddenCharacters(shownPath_.native()))
        return shownPath_;
    if (typed == "~" || typed.starts_with("~/"))
        return tidied(AM_Platform::homeFolder().native() + typed.substr(1));
    // An absolute path replaces folder_, any other is appended. In /home/user, "music" gives
    // /home/user/music, "/tmp" gives /tmp, and an empty box gives the folder itself.
    return tidied(folder_ / typed);
}

void PickerForm::accept() {
    // In a request for a folder, typing /tmp and confirming enters /tmp. The box then shows
    // folder_, so confirming again chooses it.
    const path item = readPath();
    // Enter behind a typed path shows that folder first.
    const bool wasTyped = getFocus() == pathBox_ && item != folder_;
    if (request_.wantsFolder && AM_FilesystemSupport::isDirectory(item) && !wasTyped)
        choose(item);
    else
        open(item);
}

bool PickerForm::key(char32_t code, unsigned modifiers) {
    // In the path box Backspace has to erase a character, so it leads to the parent folder only
    // from elsewhere.
    if (code != AM_Key::backspace || getFocus() == pathBox_ || !takesInput())
        return Form::key(code, modifiers);
    goUp();
    repaint();
    return true;
}

}  // namespace AM_Prompt
