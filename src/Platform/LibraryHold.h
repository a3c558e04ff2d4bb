// Keeps the library's code in memory.
#pragma once

// Some hosts unload the library although they have left a plug-in open. Its threads would go on
// without their code, and end the host. So each engine holds the library for as long as it lives.
class LibraryHold {
public:
    LibraryHold();
    ~LibraryHold();  // the host that calls for it holds the library too
    LibraryHold(const LibraryHold&) = delete;
    LibraryHold& operator=(const LibraryHold&) = delete;

private:
    void* library_ = nullptr;
};
