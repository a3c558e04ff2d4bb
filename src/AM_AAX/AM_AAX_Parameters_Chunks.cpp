// An AAX instance's state as the host's one chunk, and the door to its custom data.
#include "AM_AAX/AM_AAX_Identifiers.h"
#include "AM_AAX/AM_AAX_Parameters.h"
#include "AudioModulesFrame/hosts/HostState.h"

#include <cstring>

namespace {

using ChunkHeader = AAX_SPlugInChunkHeader;

// Nothing when the buffer holds less than its header says.
std::optional<std::string_view> findChunkData(const void* chunk, uint32_t size) {
    ChunkHeader header;
    if (!chunk || size < sizeof header)
        return {};
    std::memcpy(&header, chunk, sizeof header);
    if (header.size < 0 || static_cast<size_t>(header.size) > size - sizeof header)
        return {};
    return std::string_view(static_cast<const char*>(chunk) + sizeof header, header.size);
}

}  // namespace

AAX_Result AM_AAX_Parameters::GetChunkIDFromIndex(int32_t index, AAX_CTypeID& id) const {
    if (index != 0)
        return AAX_ERROR_INVALID_CHUNK_INDEX;
    id = AM_AAX::chunkId;
    return AAX_SUCCESS;
}

AAX_Result AM_AAX_Parameters::GetChunkSize(AAX_CTypeID id, uint32_t& dataSize) {
    if (id != AM_AAX::chunkId)
        return AAX_SUCCESS;
    return serve([&](Instance& instance) {
        const AM_AudioMan::MainThreadScope scope(instance.engine);
        instance.chunk = HostState::write(instance.engine);
        dataSize = static_cast<uint32_t>(instance.chunk->size());
        return AAX_SUCCESS;
    });
}

AAX_Result AM_AAX_Parameters::GetChunk(AAX_CTypeID id, void* chunk, uint32_t size) {
    if (id != AM_AAX::chunkId)
        return AAX_SUCCESS;
    return serve([&](Instance& instance) {
        const AM_AudioMan::MainThreadScope scope(instance.engine);
        const std::optional<std::string> measured = std::exchange(instance.chunk, {});
        const std::string& state = measured ? *measured : HostState::write(instance.engine);
        const ChunkHeader header{static_cast<int32_t>(state.size()),
                                 AM_AAX::chunkVersion,
                                 AM_AAX::manufacturerId,
                                 AM_AAX::productId,
                                 pluginCode_,
                                 id,
                                 {}};
        if (!chunk || size < sizeof header + state.size())
            return AAX_ERROR_INVALID_ARGUMENT;
        std::memcpy(chunk, &header, offsetof(ChunkHeader, name));  // the name is the host's
        state.copy(static_cast<char*>(chunk) + sizeof header, state.size());
        return AAX_SUCCESS;
    });
}

AAX_Result AM_AAX_Parameters::SetChunk(AAX_CTypeID id, const void* chunk, uint32_t size) {
    if (id != AM_AAX::chunkId)
        return AAX_SUCCESS;
    return serve([&](Instance& instance) {
        const std::optional<std::string_view> state = findChunkData(chunk, size);
        {
            const AM_AudioMan::MainThreadScope scope(instance.engine);
            if (!state || !HostState::read(instance.engine, *state, isOpeningSession_))
                return AAX_ERROR_INVALID_ARGUMENT;
        }
        UpdateParametersInHost();
        changedSinceChunk_ = false;
        return AAX_SUCCESS;
    });
}

AAX_Result AM_AAX_Parameters::CompareActiveChunk(const ChunkHeader& chunk, bool& isEqual) const {
    if (chunk.chunkId == AM_AAX::chunkId)
        isEqual = !changedSinceChunk_;
    return AAX_SUCCESS;
}

AAX_Result AM_AAX_Parameters::GetCustomData(AAX_CTypeID id, uint32_t size, void* data,
                                            uint32_t& written) {
    written = 0;
    return serve([&](Instance& instance) {
        return instance.customData.get(id, {static_cast<char*>(data), data ? size : 0}, written);
    });
}

AAX_Result AM_AAX_Parameters::SetCustomData(AAX_CTypeID id, uint32_t size, const void* data) {
    return serve([&](Instance& instance) {
        return instance.customData.set(id, {static_cast<const char*>(data), data ? size : 0});
    });
}
