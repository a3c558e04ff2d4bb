// The preferences that the GUI manager declares and follows: skin, gamma, keys, engine options.
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_ViewNames.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/interface/AM_EditorPreferences.h"
#include "AM_View/interface/AM_EditorScope.h"
#include "AM_View/manager/AM_ViewMan_State.h"

namespace {

constexpr std::string_view skinKey = "DefaultSkin";
constexpr size_t maximumSkinChoices = 20;
// Derived from the list of names, so it stays right if the gamma levels are reordered.
constexpr int neutralGamma = AM_ViewNames::positionOf(AM_EditorPreferences::gammaNames, "neutral");
constexpr int numGammas = std::size(AM_EditorPreferences::gammaNames);

// An option belongs to the engine if this edition declares the key with type audio; the same key
// under another type does not count.
bool isEngineOption(std::string_view editionName, std::string_view key) {
    std::vector<const PreferenceDescriptor*> descriptors;
    AM_EditorPreferences::collect(editionName, descriptors);
    return std::ranges::any_of(descriptors, [&](const PreferenceDescriptor* descriptor) {
        return descriptor->type == AM_PreferenceType::audio && descriptor->key == key;
    });
}

void storeChoice(AM_ViewMan& viewMan, const PreferenceDescriptor& descriptor,
                 std::string_view value, AM_PreferenceUpdate update) {
    viewMan.setPreference(descriptor.section, descriptor.key, value, descriptor.id, descriptor.type,
                          update);
}

// What "DefaultSkin" says before the user has chosen: the skin that is loaded anyway.
std::string nameCurrentSkin(AM_ViewMan& viewMan) {
    std::filesystem::path script;
    viewMan.findCurrentSkin(script);
    // Runs until getTheme returns null past the last theme. If the current script belongs to no
    // listed theme, the name comes from the default skin file, or else is the product key with
    // ".txt".
    for (int position = 0; const AM_Theme* theme = viewMan.getTheme(position); ++position) {
        if (theme->path == script)
            return theme->name;
    }
    return viewMan.readDefaultSkinName().value_or(viewMan.getProductKey() + ".txt");
}

// The steps depend on their order: the value is stored before the listener is registered, so
// declaring a preference does not look like a change made by the user. A value that exists already
// is left untouched.
void declarePreference(AM_ViewMan& viewMan, const PreferenceDescriptor& descriptor) {
    const auto& [section, key, defaultValue, choices, type, id] = descriptor;
    if (!viewMan.getPreference(section, key, id)) {
        // For the skin the descriptor's default, the first theme, is passed over in favour of the
        // skin in use.
        const std::string value(key == skinKey ? nameCurrentSkin(viewMan) : defaultValue);
        storeChoice(viewMan, descriptor, value, AM_PreferenceUpdate::quiet);
    }
    std::vector<std::string> names;
    for (const ValueName& choice : choices)
        names.emplace_back(choice.text);
    viewMan.setPreferenceGUIInfo(section, key, id, std::move(names));

    if (viewMan.wantsPreference(key))
        viewMan.registerPreferenceListener(section, key, id, viewMan);
    if (type == AM_PreferenceType::audio)
        viewMan.getViewInterface().sendCom("AudioMan", "COM_REQUEST_AUDIO_PREF", key);
}

// The instance remembers the choice, so that it opens with that skin whatever the default becomes.
void switchToSkin(AM_ViewMan& viewMan, int position) {
    // A position outside the list gives null, so a name that matches no theme changes nothing.
    const AM_Theme* theme = viewMan.getTheme(position);
    if (!theme)
        return;
    AM_View_Interface& interface = viewMan.getViewInterface();
    if (const ParamInfo* ownSkin = interface.findParameterByName("PCore", "GFile"))
        interface.setStringParameter(*ownSkin, theme->name);
    // Only notes the wish; the theme is not loaded within this call.
    viewMan.selectTheme(position);
}

}  // namespace

// With fewer than two themes there is nothing to choose, and no preference is offered.
const PreferenceDescriptor* AM_ViewMan::Skins::describeSkinChoice() {
    if (themes.size() < 2)
        return nullptr;
    // Themes are only ever added, and the names never move.
    themeNames.reserve(maximumSkinChoices);
    // Continues where the last call stopped: with 3 names listed and 5 themes now, it adds
    // positions 3 and 4. It ends at 20, the reserved capacity, so the vector never reallocates.
    while (themeNames.size() < std::min(themes.size(), maximumSkinChoices))
        themeNames.emplace_back(themes[themeNames.size()].name);
    // Built anew on each call so that the choices include names added since the last one.
    skinChoice = {"AllViews", skinKey, themeNames.front().text, themeNames};
    return &skinChoice;
}

// The skin descriptor is a member of skins_, so the pointer handed out refers to an object that
// the next call rewrites.
void AM_ViewMan::collectPreferences(std::vector<const PreferenceDescriptor*>& descriptors) {
    if (const PreferenceDescriptor* skinChoice = skins_->describeSkinChoice())
        descriptors.push_back(skinChoice);
    AM_EditorPreferences::collect(getProductKey(), descriptors);
}

// Has to cover each key that preferenceChanged acts on, as declarePreference registers a listener
// only for these. The key control preference needs no listener for its own sake:
// isKeyControlEnabled reads the value at each call.
bool AM_ViewMan::wantsPreference(std::string_view key) const {
    return key == skinKey || key == AM_EditorPreferences::graphicsGamma.key ||
           key == AM_EditorPreferences::textAntialiasing.key ||
           isEngineOption(getProductKey(), key);
}

void AM_ViewMan::preferenceChanged(std::string_view key, std::string_view value) {
    // The change may come from the editor of another instance.
    const AM_EditorScope scope(viewInterface_.getAudioMan());
    if (key == skinKey) {
        // The position among the names is also the position in the theme list, because
        // describeSkinChoice appends them in the same order.
        switchToSkin(*this, AM_ViewNames::positionOf(skins_->themeNames, value));
    } else if (isEngineOption(getProductKey(), key)) {
        // Key and value travel as one text parted by a colon, so a key K with value YES is sent as
        // "K:YES".
        viewInterface_.sendCom("AudioMan", "COM_SET_AUDIO_PREF",
                               std::string(key) + ":" + std::string(value));
    } else {
        // A new gamma also invalidates the graphics themselves; for the other preferences
        // repainting the view is enough.
        if (key == AM_EditorPreferences::graphicsGamma.key && getGraphicsRoot())
            getGraphicsRoot()->invalidate(true);
        invalidateRect();
    }
}

void AM_ViewMan::registerPreferences() {
    std::vector<const PreferenceDescriptor*> descriptors;
    collectPreferences(descriptors);
    collectBrowserPreferences(descriptors);
    for (const PreferenceDescriptor* descriptor : descriptors)
        declarePreference(*this, *descriptor);
}

void AM_ViewMan::unregisterViewsPreferenceListeners() {
    AM_STD::trace("AM_ViewMan::unregisterViewsPreferenceListeners");
    if (AM_PreferencesView* preferences = getPreferencesView())
        preferences->unregisterListener(this);
}

void AM_ViewMan::showPreferencesPane() {
    constexpr std::string_view paneName = "preferencesPane";
    const std::optional<path> script = getPath(AM_PathKind::preferencesMenu);
    // The pane is loaded on first use only; later calls find it and just show it. It goes into
    // "MainPane" if there is one, else into the root control.
    if (rootControl_ && script && !findControl(paneName)) {
        AM_STD::trace("rootControl.name %s", rootControl_->getName());
        loadSetup(*script, false, findControl("MainPane") ? "MainPane" : rootControl_->getName());
    }
    // Looked up afresh, since loadSetup may have just created the pane or failed to.
    if (AM_ViewControl* pane = findControl(paneName))
        pane->setVisibleForLayer(true, 1);
    else
        AM_STD::trace("preferencesPane still not loaded!!");
}

void AM_ViewMan::setAuthor(std::string_view author) {
    AM_PreferencesView::setAuthor(author);
}

const std::string& AM_ViewMan::getPreferencesAuthor() {
    return AM_PreferencesView::getAuthor();
}

void AM_ViewMan::setGraphicsGamma(int level) {
    // A level out of range becomes neutral and is not clamped to the nearest end.
    if (level < 0 || level >= numGammas) {
        AM_STD::trace("inGamma %d", level);
        level = neutralGamma;
    }
    const PreferenceDescriptor& gamma = AM_EditorPreferences::graphicsGamma;
    // Nothing is stored or notified when the level is the same. As an undefined value reads as
    // neutral, choosing neutral then stores nothing either.
    if (level == getGraphicsGamma())
        return;
    const ValueName name = gamma.choices[static_cast<size_t>(level)];
    AM_STD::trace("graphics Gamma %s", name.text);
    storeChoice(*this, gamma, name.text, AM_PreferenceUpdate::storeAndNotify);
}

int AM_ViewMan::getGraphicsGamma() const {
    const PreferenceDescriptor& gamma = AM_EditorPreferences::graphicsGamma;
    AM_PreferencesView* preferences = getPreferencesView();
    const AM_PreferenceEntry* entry =
        preferences ? preferences->findPreference(gamma.section, gamma.key, gamma.id) : nullptr;
    if (!entry) {
        AM_STD::trace("ALERT! int\tAM_ViewMan::getGraphicsGamma() value undefined");
        return neutralGamma;
    }
    // Older files hold the level in place of its name.
    for (int level = 0; level < numGammas; ++level) {
        const std::string& value = entry->stored.value;
        if (value == gamma.choices[static_cast<size_t>(level)].text ||
            value == std::to_string(level))
            return level;
    }
    AM_STD::trace("ALERT! int\tAM_ViewMan::getGraphicsGamma() undefined value");
    return neutralGamma;
}

void AM_ViewMan::setKeyControlEnabled(bool enabled) {
    storeChoice(*this, AM_EditorPreferences::keyControl, enabled ? "YES" : "NO",
                AM_PreferenceUpdate::storeAndNotify);
}

bool AM_ViewMan::isKeyControlEnabled() {
    const PreferenceDescriptor& keys = AM_EditorPreferences::keyControl;
    const char* value = getPreference(keys.section, keys.key, keys.id);
    // Only the exact text "YES" counts as on; a missing value means off.
    return value && std::string_view(value) == "YES";
}
