// Our own small layer for AAX: what a host and a plug-in of that kind hand each other.
//
// It has the standard's concepts and numbers, but was written without its SDK and is not binary
// compatible with it. Objects belong to whoever made them; the plug-in's go with `Release`.
#pragma once

#include <cstdint>

using AAX_Result = int32_t;
enum : AAX_Result {
    AAX_SUCCESS = 0,
    AAX_ERROR_INVALID_PARAMETER_ID = -20001,
    AAX_ERROR_NULL_OBJECT = -20004,  // also a packet that could not be posted
    AAX_ERROR_INVALID_CHUNK_INDEX = -20006,
    AAX_ERROR_NOT_INITIALIZED = -20025,
    // Numbers of this layer alone
    AAX_ERROR_INVALID_ARGUMENT = -20900,  // a buffer that is too small, data that are damaged
    AAX_ERROR_FAILED = -20901,
};

// Four characters as a number, the first in the most significant byte.
using AAX_CTypeID = uint32_t;
// A position among the pointers of an algorithm's context.
using AAX_CFieldIndex = int32_t;
using AAX_CParamID = const char*;

// ---- Rendering, on the audio thread ------------------------------------------------------------

struct AAX_CMidiPacket {
    uint32_t timestamp;  // samples from the start of the block
    uint32_t length;
    uint8_t data[4];
    uint32_t isImmediate;
};
static_assert(sizeof(AAX_CMidiPacket) == 16);

struct AAX_CMidiStream {
    uint32_t count;
    const AAX_CMidiPacket* packets;
};

// A call that fails leaves its results alone.
struct AAX_ITransport {
    virtual AAX_Result IsTransportPlaying(bool& isPlaying) const = 0;
    virtual AAX_Result GetCurrentTempo(double& beatsPerMinute) const = 0;
    virtual AAX_Result GetCurrentMeter(int32_t& numerator, int32_t& denominator) const = 0;
    virtual AAX_Result GetTicksPerQuarter(uint32_t& ticks) const = 0;
    virtual AAX_Result GetCurrentTickPosition(int64_t& ticks) const = 0;
    virtual AAX_Result GetCurrentLoopPosition(bool& isLooping, int64_t& startTick,
                                              int64_t& endTick) const = 0;
    virtual AAX_Result GetCurrentNativeSampleLocation(int64_t& sample) const = 0;
    // Bar and beat count from 1.
    virtual AAX_Result GetBarBeatPosition(int32_t& bar, int32_t& beat, int64_t& displayTicks,
                                          int64_t sample) const = 0;

protected:
    ~AAX_ITransport() = default;
};

struct AAX_IMIDINode {
    virtual AAX_CMidiStream GetNodeBuffer() const = 0;
    virtual AAX_Result PostMIDIPacket(const AAX_CMidiPacket& packet) = 0;
    // Of a transport node; else null.
    virtual const AAX_ITransport* GetTransport() const = 0;

protected:
    ~AAX_IMIDINode() = default;
};

// A context is one pointer for each field that the algorithm has described. The procedure renders
// those of all its instances, from `first` up to `end`.
using AAX_Context = void* const*;
using AAX_CProcessProc = void (*)(const AAX_Context* first, const AAX_Context* end);

// ---- An instance's parameters and state --------------------------------------------------------

// The host, for one instance. Any thread but the audio thread.
struct AAX_IController {
    virtual AAX_Result GetSampleRate(float& rate) const = 0;
    virtual AAX_Result SetSignalLatency(int32_t samples) = 0;
    // The algorithm finds the bytes in that field from its next block on.
    virtual AAX_Result PostPacket(AAX_CFieldIndex field, const void* data, uint32_t size) = 0;

    // Automation. The host answers a value, now or later, with `UpdateParameterNormalizedValue`.
    virtual AAX_Result PostSetValueRequest(AAX_CParamID id, double normalized) = 0;
    virtual AAX_Result PostTouchRequest(AAX_CParamID id) = 0;
    virtual AAX_Result PostReleaseRequest(AAX_CParamID id) = 0;

protected:
    ~AAX_IController() = default;
};

enum class AAX_EParameterType : int32_t { discrete, continuous };

struct AAX_SParameterInfo {
    char id[32];
    char name[96];
    AAX_EParameterType type;
    uint32_t numSteps;
    double defaultValue;  // normalized
};
static_assert(sizeof(AAX_SParameterInfo) == 144);

// Its data follow it.
struct AAX_SPlugInChunkHeader {
    int32_t size;  // of the data
    int32_t version;
    AAX_CTypeID manufacturerId, productId, plugInId, chunkId;
    char name[32];
};
static_assert(sizeof(AAX_SPlugInChunkHeader) == 56);

enum AAX_ENotificationEvent : AAX_CTypeID {
    AAX_eNotificationEvent_EnteringOfflineMode = 0x41586F66,  // "AXof"
    AAX_eNotificationEvent_ExitingOfflineMode = 0x41586F78,   // "AXox"
    AAX_eNotificationEvent_PresetOpened = 0x4158706F,         // "AXpo"
    AAX_eNotificationEvent_SessionBeingOpened = 0x4158736F,   // "AXso"
};

// What an editor may ask of its instance. The host may carry the calls into another process; within
// one they stay on the caller's thread.
struct AAX_IEffectAccess {
    virtual AAX_Result SetParameterNormalizedValue(AAX_CParamID id, double normalized) = 0;
    virtual AAX_Result TouchParameter(AAX_CParamID id) = 0;
    virtual AAX_Result ReleaseParameter(AAX_CParamID id) = 0;
    // The buffer may bring a request, and takes the answer.
    virtual AAX_Result GetCustomData(AAX_CTypeID id, uint32_t size, void* data,
                                     uint32_t& written) = 0;
    virtual AAX_Result SetCustomData(AAX_CTypeID id, uint32_t size, const void* data) = 0;

protected:
    ~AAX_IEffectAccess() = default;
};

// Called on any of the host's threads; the first three while no other call is under way.
struct AAX_IEffectParameters : AAX_IEffectAccess {
    virtual AAX_Result Initialize(AAX_IController* controller) = 0;
    virtual AAX_Result Uninitialize() = 0;
    virtual void Release() = 0;

    virtual AAX_Result NotificationReceived(AAX_CTypeID type, const void* data, uint32_t size) = 0;
    // While the instance doesn't render: fills a field of private data.
    virtual AAX_Result ResetFieldData(AAX_CFieldIndex field, void* data, uint32_t size) = 0;
    // After parameters have changed: posts what the algorithm needs of them.
    virtual AAX_Result GenerateCoefficients() = 0;

    virtual int32_t GetNumberOfParameters() const = 0;
    virtual AAX_Result GetParameterInfo(int32_t index, AAX_SParameterInfo& info) const = 0;
    virtual AAX_Result GetParameterNormalizedValue(AAX_CParamID id, double& normalized) const = 0;
    virtual AAX_Result UpdateParameterNormalizedValue(AAX_CParamID id, double normalized) = 0;
    // `text` has room for `maximumLength` bytes and a zero.
    virtual AAX_Result GetParameterStringFromValue(AAX_CParamID id, double normalized, char* text,
                                                   uint32_t maximumLength) const = 0;
    virtual AAX_Result GetParameterValueString(AAX_CParamID id, char* text,
                                               uint32_t maximumLength) const = 0;
    virtual AAX_Result GetParameterValueFromString(AAX_CParamID id, const char* text,
                                                   double& normalized) const = 0;
    // Grows with every value that the host sets.
    virtual int32_t GetNumberOfChanges() const = 0;

    // A chunk is its header and its data; `size` is that of the buffer which holds both.
    virtual int32_t GetNumberOfChunks() const = 0;
    virtual AAX_Result GetChunkIDFromIndex(int32_t index, AAX_CTypeID& id) const = 0;
    virtual AAX_Result GetChunkSize(AAX_CTypeID id, uint32_t& dataSize) = 0;
    virtual AAX_Result GetChunk(AAX_CTypeID id, void* chunk, uint32_t size) = 0;
    virtual AAX_Result SetChunk(AAX_CTypeID id, const void* chunk, uint32_t size) = 0;
    virtual AAX_Result CompareActiveChunk(const AAX_SPlugInChunkHeader& chunk,
                                          bool& isEqual) const = 0;

protected:
    ~AAX_IEffectParameters() = default;
};

// ---- The editor --------------------------------------------------------------------------------

struct AAX_Point {
    float vertical, horizontal;  // pixels
};

// The editor calls from a thread of its own, too.
struct AAX_IViewContainer {
    virtual uintptr_t GetWindow() const = 0;  // of X11
    virtual AAX_Result SetViewSize(AAX_Point size) = 0;
    // The host's own bits for the keys that are held.
    virtual AAX_Result GetModifiers(uint32_t& modifiers) const = 0;
    // Opens the host's menu for the parameter.
    virtual AAX_Result HandleParameterMouseDown(AAX_CParamID id, uint32_t modifiers) = 0;

protected:
    ~AAX_IViewContainer() = default;
};

// On the host's main thread.
struct AAX_IEffectGUI {
    virtual AAX_Result CreateViewContainer(AAX_IEffectAccess& effect,
                                           AAX_IViewContainer& container) = 0;
    virtual void DeleteViewContainer() = 0;
    virtual void Release() = 0;
    virtual AAX_Result GetViewSize(AAX_Point& size) const = 0;
    virtual AAX_Result ParameterUpdated(AAX_CParamID id) = 0;

protected:
    ~AAX_IEffectGUI() = default;
};

// ---- Describing the library's effects ----------------------------------------------------------

enum AAX_EStemFormat : int32_t { AAX_eStemFormat_Mono = 1, AAX_eStemFormat_Stereo = 0x10002 };

enum AAX_EProperty : int32_t {
    AAX_eProperty_ManufacturerID = 11,
    AAX_eProperty_ProductID = 12,
    AAX_eProperty_PlugInID_Native = 13,
    AAX_eProperty_InputStemFormat = 51,
    AAX_eProperty_OutputStemFormat = 52,
    AAX_eProperty_CanBypass = 60,
    AAX_eProperty_SupportsSideChainInput = 116,
    AAX_eProperty_Meter_Type = 200,
    AAX_eProperty_Meter_Orientation = 201,
};
enum AAX_EMeterType : int32_t { AAX_eMeterType_Input = 0, AAX_eMeterType_Output = 1 };
enum AAX_EMeterOrientation : int32_t { AAX_eMeterOrientation_Default = 0 };

enum AAX_EPlugInCategory : uint32_t {
    AAX_ePlugInCategory_None = 0,
    AAX_ePlugInCategory_EQ = 0x1,
    AAX_ePlugInCategory_Dynamics = 0x2,
    AAX_ePlugInCategory_Reverb = 0x8,
    AAX_ePlugInCategory_Delay = 0x10,
    AAX_ePlugInCategory_Modulation = 0x20,
    AAX_ePlugInCategory_Harmonic = 0x40,
    AAX_ePlugInCategory_SWGenerators = 0x800,
};

enum class AAX_EMIDINodeType : int32_t { localInput = 0, localOutput = 1, transport = 3 };
enum class AAX_EDataInPortType : int32_t { unbuffered = 1 };

// The functions that make an effect's objects; each gives null when it can't.
enum class AAX_EProcPtrID : int32_t { createEffectParameters = 0, createEffectGUI = 1 };
using AAX_CreateParametersProc = AAX_IEffectParameters* (*)();
using AAX_CreateGUIProc = AAX_IEffectGUI* (*)();
using AAX_ProcPtr = void (*)();  // one of the two, as its id says

struct AAX_IPropertyMap {
    virtual AAX_Result AddProperty(AAX_EProperty property, int32_t value) = 0;

protected:
    ~AAX_IPropertyMap() = default;
};

// One algorithm: the fields of its context, and its procedure.
struct AAX_IComponentDescriptor {
    virtual AAX_Result Clear() = 0;
    virtual AAX_Result AddAudioIn(AAX_CFieldIndex field) = 0;            // float*[]
    virtual AAX_Result AddAudioOut(AAX_CFieldIndex field) = 0;           // float*[]
    virtual AAX_Result AddAudioBufferLength(AAX_CFieldIndex field) = 0;  // int32_t
    virtual AAX_Result AddSideChainIn(AAX_CFieldIndex field) = 0;  // int32_t: among the inputs
    // float[]: the algorithm leaves each meter's peak of the block.
    virtual AAX_Result AddMeters(AAX_CFieldIndex field, const AAX_CTypeID* ids, uint32_t count) = 0;
    virtual AAX_Result AddDataInPort(AAX_CFieldIndex field, uint32_t packetSize,
                                     AAX_EDataInPortType type) = 0;
    virtual AAX_Result AddMIDINode(AAX_CFieldIndex field, AAX_EMIDINodeType type, const char* name,
                                   uint32_t channelMask) = 0;
    virtual AAX_Result AddPrivateData(AAX_CFieldIndex field, uint32_t size) = 0;
    virtual AAX_IPropertyMap* NewPropertyMap() = 0;
    virtual AAX_Result AddProcessProc_Native(AAX_CProcessProc process,
                                             const AAX_IPropertyMap* properties) = 0;

protected:
    ~AAX_IComponentDescriptor() = default;
};

struct AAX_IEffectDescriptor {
    virtual AAX_IComponentDescriptor* NewComponentDescriptor() = 0;
    virtual AAX_IPropertyMap* NewPropertyMap() = 0;
    virtual AAX_Result AddName(const char* name) = 0;
    virtual AAX_Result AddCategory(uint32_t categories) = 0;
    // Takes a copy.
    virtual AAX_Result AddComponent(const AAX_IComponentDescriptor& component) = 0;
    virtual AAX_Result AddProcPtr(AAX_ProcPtr create, AAX_EProcPtrID id) = 0;
    virtual AAX_Result AddMeterDescription(AAX_CTypeID id, const char* name,
                                           const AAX_IPropertyMap& properties) = 0;

protected:
    ~AAX_IEffectDescriptor() = default;
};

struct AAX_ICollection {
    virtual AAX_IEffectDescriptor* NewDescriptor() = 0;
    virtual AAX_Result AddEffect(const char* id, const AAX_IEffectDescriptor& effect) = 0;
    virtual AAX_Result SetManufacturerName(const char* name) = 0;
    virtual AAX_Result AddPackageName(const char* name) = 0;
    virtual AAX_Result SetPackageVersion(uint32_t version) = 0;

protected:
    ~AAX_ICollection() = default;
};

// ---- The library's entry points ----------------------------------------------------------------

inline constexpr uint64_t AAX_layerVersion = 1;

extern "C" {
#pragma GCC visibility push(default)
AAX_Result ACFGetSDKVersion(uint64_t* version);
AAX_Result ACFStartup();
// Describes all effects.
AAX_Result ACFRegisterPlugin(AAX_ICollection* collection);
// For hosts that have kept the descriptions: the id of the effect at that position, and one of its
// functions by that id.
AAX_Result ACFRegisterComponent(uint32_t index, char* effectId, uint32_t capacity);
AAX_Result ACFGetClassFactory(const char* effectId, AAX_EProcPtrID id, AAX_ProcPtr* create);
// AAX_SUCCESS once every object has been released.
AAX_Result ACFCanUnloadNow();
AAX_Result ACFShutdown();
#pragma GCC visibility pop
}
