// The life of a GUI manager, and what the managers of a process share.
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_UndoHistory.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan_State.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "Platform/AM_Input.h"

#include <list>
#include <utility>

namespace {

// Guarded by the process's lock of AM_EditorScope.
struct LiveManagers {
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
        AM_PreferencesView::destroy(record.preferences);
    }
    liveManagers().records.clear();
}

// The last editor of an edition stores its preferences.
void leaveInstanceRecord(AM_ViewInstanceRecord& record, const ProcessDescription& description) {
    if (--record.instanceCount > 0)
        AM_STD::trace("Records Still existing: %d", record.instanceCount);
    else if (record.preferences)
        record.preferences->savePreferences(description, AM_PreferencesView::getAuthor());
}

// The engine counts the openings of its editor; gives those before this one.
uint32_t countOpening(AM_View_Interface& interface) {
    const ParamInfo* openings = interface.findParameterByName("PCore", "UI_op");
    if (!openings)
        return 0;
    const int index = static_cast<int>(openings->ParamID);
    const float before = interface.getParameterValue(index);
    interface.view_setParameter(index, before + 1.0f);
    return static_cast<uint32_t>(before);
}

// "@^x" is x with Alt and Shift.
void pressKeyCommand(AM_ViewMan& viewMan, const char* text) {
    unsigned modifiers = 0;
    for (; *text == '@' || *text == '^'; ++text)
        modifiers |= *text == '@' ? AM_Modifier::alt : AM_Modifier::shift;
    viewMan.clearEventGuard();
    viewMan.handleKeyEvent(static_cast<unsigned char>(*text), modifiers);
}

}  // namespace

AM_ViewMan::AM_ViewMan(AM_View_Interface& viewInterface)
    : viewInterface_(viewInterface),
      prompts_(std::make_unique<AM_ViewPrompts>()),
      undoHistory_(std::make_unique<AM_UndoHistory>()) {
    ++liveManagers().count;
    addTypeFlags(AM_TYPE_ViewMan);
    life_->host.setName("ViewHost");
    setHost(&life_->host);
    viewInterface_.setViewMan(this);
    life_->uiInstanceNumber = countOpening(viewInterface_);
    AM_STD::trace("create viewMan 0x%x", reinterpret_cast<uintptr_t>(this));
    AM_STD::trace(viewInterface_.getAudioMan() ? "Running View with AudioMan access."
                                               : "Running View w/o AudioMan.");
}

AM_ViewMan::~AM_ViewMan() {
    AM_ViewMan::beforeDelete();
    if (--liveManagers().count == 0) {
        Registry::forgetTypes();
        deleteInstanceRecords();
    }
}

void AM_ViewMan::beforeDelete() {
    if (std::exchange(life_->isBeingDeleted, true))
        return;
    AM_STD::trace("AM_ViewMan::beforeDelete()");
    cancelPrompts();
    clock_->imageLoader.stop();
    transfers_->archiveReceiver.reset();
    unregisterViewsPreferenceListeners();
    if (rootControl_)
        rootControl_->unregisterPreferences();
    flushUndoHistory();

    // Those who use others go first.
    delete std::exchange(rootControl_, nullptr);
    clock_->tasks = {};
    viewInterface_.clearPresetLists();
    setCursor(nullptr);
    cursors_.reset();
    registry_.reset();
    viewInterface_.setViewMan(nullptr);

    if (life_->isCounted)
        leaveInstanceRecord(getInstanceRecord(), description_);
    setHost(nullptr);
}

bool AM_ViewMan::isBeingDeleted() const {
    return life_->isBeingDeleted;
}

void AM_ViewMan::setProcessDescription(const ProcessDescription& description) {
    description_ = description;
}

AM_ViewInstanceRecord& AM_ViewMan::getInstanceRecord() const {
    constexpr size_t maximumKeyLength = 31;
    const std::string_view key = AM_STD::cutAtCharacter(getProductKey(), maximumKeyLength);
    std::list<AM_ViewInstanceRecord>& records = liveManagers().records;
    const auto found = std::ranges::find(records, key, &AM_ViewInstanceRecord::productKey);
    if (found != records.end())
        return *found;
    records.push_back({std::string(key), 0, AM_PreferencesView::findOrCreate(key)});
    return records.back();
}

int AM_ViewMan::getInstanceCount() {
    return liveManagers().count;
}

int AM_ViewMan::getProductInstanceCount() const {
    return static_cast<int>(getInstanceRecord().instanceCount);
}

uint32_t AM_ViewMan::getUIInstanceNumber() const {
    return life_->uiInstanceNumber;
}

void AM_ViewMan::receiveMessage(AM_Object* sender, uint32_t message, uint32_t value, void* data) {
    if (message == AM_Message_PresetChanged)
        requestRefreshAll();
    else if (message == AM_Message_KeyCommand && data)
        pressKeyCommand(*this, static_cast<const char*>(data));
    else if (message == AM_Message_MissingResources && data)
        *static_cast<uint32_t*>(data) = isShowingMissingResources() ? 1 : 0;
    else
        AM_Object::receiveMessage(sender, message, value, data);
}
