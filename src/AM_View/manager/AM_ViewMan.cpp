// The life of a GUI manager, and what the managers of a process share.
#include "AM_View/manager/AM_ViewMan.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ControlMessages.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/core/iArchiveReceiver.h"
#include "AM_View/manager/AM_MidiLearn.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewCommands.h"
#include "AM_View/manager/AM_ViewCursors.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewKeys.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewPaths.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewRegistry.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewSelection.h"
#include "AM_View/manager/AM_ViewSkins.h"
#include "AM_View/manager/AM_ViewTasks.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "AM_View/manager/AM_ViewThemes.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"
#include "Platform/AM_Platform.h"

#include <list>
#include <utility>

namespace {

constexpr int32_t expectedObjects = 10000;

// Guarded by the process's lock of AM_EditorScope.
struct LiveManagers {
    // The managers alive in this process, whatever their product. The records below are kept one
    // for each product key, in a list, so that a reference from getInstanceRecord() stays valid
    // when others are added.
    int count = 0;
    std::list<AM_ViewInstanceRecord> records;
};

LiveManagers& liveManagers() {
    static LiveManagers managers;
    return managers;
}

void deleteInstanceRecords() {
    for (const AM_ViewInstanceRecord& record : liveManagers().records) {
        AM_STD::trace("~AM_ViewInstanceRecord for %s", record.productKey);
        // Preferences with unstored values are left alive, and only their record goes.
        if (record.preferences && !record.preferences->getUnstored().areThere())
            AM_PreferencesView::destroy(record.preferences);
    }
    liveManagers().records.clear();
}

// The last editor of an edition stores its preferences.
void leaveInstanceRecord(AM_ViewInstanceRecord& record, const ProcessDescription& description) {
    // Of two editors, the first to leave brings the count from 2 to 1 and stores nothing; the
    // second brings it to 0 and saves. The record itself stays until the last manager of the
    // process has gone.
    if (--record.instanceCount > 0)
        AM_STD::trace("Records Still existing: %d", record.instanceCount);
    else if (record.preferences)
        record.preferences->savePreferences(description);
}

// The engine counts the openings of its editor; gives those before this one.
uint32_t countOpening(AM_View_Interface& interface) {
    // An engine without this parameter counts nothing, and each opening then passes for the first.
    const ParamInfo* openings = interface.findParameterByName("PCore", "UI_op");
    if (!openings)
        return 0;
    const int index = openings->ParamID;
    const float before = interface.getParameterValue(index);
    // Writes the new count back to the engine but returns the old one: a value of 4 becomes 5, and
    // the caller gets 4.
    interface.view_setParameter(index, before + 1.0f);
    return static_cast<uint32_t>(before);
}

// "@^x" is x with Alt and Shift.
void pressKeyCommand(AM_ViewMan& viewMan, const char* text) {
    unsigned modifiers = 0;
    // For "@^x" the loop adds Alt, then Shift, and stops at x. It stops at the terminating null as
    // well, so a text of prefixes alone sends key 0.
    for (; *text == '@' || *text == '^'; ++text)
        modifiers |= *text == '@' ? AM_Modifier::alt : AM_Modifier::shift;
    viewMan.pointer().clearEventGuard();
    // Without the cast to unsigned char, a character above 127 could be negative and turn into a
    // huge key code.
    viewMan.keys().handleKeyEvent(static_cast<unsigned char>(*text), modifiers);
}

}  // namespace

// Each part gets a reference to a manager that is still being built. Its constructor may keep the
// reference, but must not use parts that are constructed after it.
AM_ViewMan::AM_ViewMan(AM_View_Interface& viewInterface)
    : viewInterface_(viewInterface),
      host_(expectedObjects),
      startTime_(AM_Platform::nowNanoseconds()),
      tree_(std::make_unique<AM_ViewTree>(*this)),
      registry_(std::make_unique<AM_ViewRegistry>(*this)),
      resources_(std::make_unique<AM_ViewResources>(*this)),
      cursors_(std::make_unique<AM_ViewCursors>(*this)),
      painter_(std::make_unique<AM_ViewPainter>(*this)),
      infoLines_(std::make_unique<AM_ViewInfoLines>(*this)),
      pointer_(std::make_unique<AM_ViewPointer>(*this)),
      focus_(std::make_unique<AM_ViewFocus>(*this)),
      keys_(std::make_unique<AM_ViewKeys>(*this)),
      clock_(std::make_unique<AM_ViewClock>(*this)),
      tasks_(std::make_unique<AM_ViewTasks>(*this)),
      paths_(std::make_unique<AM_ViewPaths>()),
      themes_(std::make_unique<AM_ViewThemes>(*this)),
      skins_(std::make_unique<AM_ViewSkins>(*this)),
      editing_(std::make_unique<AM_ViewEditing>(*this)),
      selection_(std::make_unique<AM_ViewSelection>(*this)),
      history_(std::make_unique<AM_ViewUndo>(*this)),
      preferences_(std::make_unique<AM_ViewPreferences>(*this)),
      options_(std::make_unique<AM_ViewOptions>(*this)),
      menus_(std::make_unique<AM_ViewMenus>(*this)),
      textInput_(std::make_unique<AM_ViewTextInput>(*this)),
      transfers_(std::make_unique<AM_ViewTransfers>(*this)),
      midiLearn_(std::make_unique<AM_MidiLearn>(*this)),
      commands_(std::make_unique<AM_ViewCommands>(*this)),
      prompts_(std::make_unique<AM_ViewPrompts>(*this)) {
    ++liveManagers().count;
    addTypeFlags(AM_TYPE_ViewMan);
    host_.setName("ViewHost");
    setHost(&host_);
    viewInterface_.setViewMan(this);
    uiInstanceNumber_ = countOpening(viewInterface_);
    AM_STD::trace("create viewMan 0x%x", reinterpret_cast<uintptr_t>(this));
    AM_STD::trace(viewInterface_.getAudioMan() ? "Running View with AudioMan access."
                                               : "Running View w/o AudioMan.");
}

AM_ViewMan::~AM_ViewMan() {
    AM_ViewMan::beforeDelete();
    // The registered types and the records are shared by all managers, so only the last one clears
    // them. beforeDelete() has to run before this, because it still looks up its record and would
    // otherwise create a new one.
    if (--liveManagers().count == 0) {
        AM_ViewRegistry::forgetTypes();
        deleteInstanceRecords();
    }
}

void AM_ViewMan::beforeDelete() {
    // The destructor calls this function again even if it has already run; the flag makes the
    // second call do nothing, so that the record isn't left twice.
    if (std::exchange(isBeingDeleted_, true))
        return;
    AM_STD::trace("AM_ViewMan::beforeDelete()");
    // Prompts, image loading, preference listeners and the undo history are dealt with while the
    // controls still exist. The root has to unregister its preferences here, since
    // deleteControls() comes next.
    prompts().cancelPrompts();
    clock().stopImageLoading();
    transfers().setArchiveReceiver(nullptr);
    options().unregisterViewsPreferenceListeners();
    if (AM_ViewControl* root = tree().getRootControl())
        root->unregisterPreferences();
    history().flushUndoHistory();

    // Those who use others go first.
    tree().deleteControls();
    tasks().dropTasks();
    viewInterface_.clearPresetLists();
    cursors().deleteAll();
    resources().deleteAll();
    viewInterface_.setViewMan(nullptr);

    // A manager that was never counted must not lower the count, or the preferences would be
    // stored while another editor of the product is still open.
    if (isCounted_)
        leaveInstanceRecord(getInstanceRecord(), description_);
    // The host is a member of this object, so it is let go before the members are destroyed.
    setHost(nullptr);
}

void AM_ViewMan::setProcessDescription(const ProcessDescription& description) {
    description_ = description;
}

AM_ViewInstanceRecord& AM_ViewMan::getInstanceRecord() const {
    constexpr size_t maximumKeyLength = 31;
    // Search and storage use the same shortened key, so a long key finds its record again. Keys
    // that differ only after the cut share one record.
    const std::string_view key = AM_STD::cutAtCharacter(getProductKey(), maximumKeyLength);
    std::list<AM_ViewInstanceRecord>& records = liveManagers().records;
    const auto found = std::ranges::find(records, key, &AM_ViewInstanceRecord::productKey);
    if (found != records.end())
        return *found;
    // A new record begins at 0, because asking for it doesn't count an editor. Even
    // getProductInstanceCount() can therefore add a record, and then gives 0.
    records.push_back({std::string(key), 0, AM_PreferencesView::findOrCreate(key)});
    return records.back();
}

int AM_ViewMan::getInstanceCount() {
    return liveManagers().count;
}

int AM_ViewMan::getProductInstanceCount() const {
    return static_cast<int>(getInstanceRecord().instanceCount);
}

double AM_ViewMan::getMillisecondsSinceStart() const {
    // The start is subtracted before the conversion to double, which keeps the large clock values
    // from costing precision. 2,500,000 nanoseconds give 2.5.
    return static_cast<double>(AM_Platform::nowNanoseconds() - startTime_) * 1e-6;
}

void AM_ViewMan::receiveMessage(AM_Object* sender, AM_Message message) {
    // A changed preset only requests the refresh from the clock. The question about missing
    // resources is answered in the message itself, where its sender can read it, and messages of
    // other types go to the base class.
    if (message.is<AM_Message_PresetChanged>())
        clock().requestRefreshAll();
    else if (const auto* command = message.as<AM_Message_KeyCommand>())
        pressKeyCommand(*this, command->key);
    else if (const auto* missing = message.as<AM_Message_MissingResources>())
        missing->areShown = skins().isShowingMissingResources();
    else
        AM_Object::receiveMessage(sender, message);
}
