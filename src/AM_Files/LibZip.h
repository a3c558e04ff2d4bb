// The functions of libzip, which is loaded when the first zip file is opened.
#pragma once

#include <string>
#include <zip.h>

// libzip brings a library of ciphers with it. The two would cost an instance whose editor stays
// shut 1.6 MB, and it never opens an archive.
class LibZip {
    // Becomes a pointer to a function of any type.
    struct Address {
        template <typename Function>
        operator Function*() const {
            return reinterpret_cast<Function*>(address);
        }
        void* address;
    };

    static std::string findFile();
    Address find(const char* name);

    // These stand before the functions, whose search needs them.
    std::string file_ = findFile();
    bool isComplete_ = true;

public:
    // Without the library, or one of its functions, none may be called.
    bool isComplete() const { return isComplete_; }

    decltype(&zip_close) close = find("zip_close");
    decltype(&zip_dir_add) dir_add = find("zip_dir_add");
    decltype(&zip_discard) discard = find("zip_discard");
    decltype(&zip_error_fini) error_fini = find("zip_error_fini");
    decltype(&zip_error_init) error_init = find("zip_error_init");
    decltype(&zip_error_init_with_code) error_init_with_code = find("zip_error_init_with_code");
    decltype(&zip_error_strerror) error_strerror = find("zip_error_strerror");
    decltype(&zip_fclose) fclose = find("zip_fclose");
    decltype(&zip_file_add) file_add = find("zip_file_add");
    decltype(&zip_fopen_index) fopen_index = find("zip_fopen_index");
    decltype(&zip_fread) fread = find("zip_fread");
    decltype(&zip_get_num_entries) get_num_entries = find("zip_get_num_entries");
    decltype(&zip_open_from_source) open_from_source = find("zip_open_from_source");
    decltype(&zip_register_cancel_callback_with_state) register_cancel_callback_with_state =
        find("zip_register_cancel_callback_with_state");
    decltype(&zip_register_progress_callback_with_state) register_progress_callback_with_state =
        find("zip_register_progress_callback_with_state");
    decltype(&zip_set_file_compression) set_file_compression = find("zip_set_file_compression");
    decltype(&zip_source_buffer) source_buffer = find("zip_source_buffer");
    decltype(&zip_source_file) source_file = find("zip_source_file");
    decltype(&zip_source_file_create) source_file_create = find("zip_source_file_create");
    decltype(&zip_source_free) source_free = find("zip_source_free");
    decltype(&zip_stat_index) stat_index = find("zip_stat_index");
    decltype(&zip_strerror) strerror = find("zip_strerror");
};

// Any thread but the audio thread.
const LibZip& libZip();
