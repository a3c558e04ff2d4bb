# One function per kind of target, so that a folder's CMakeLists.txt says only what it needs.

add_library(VantorOptions INTERFACE)
target_include_directories(VantorOptions INTERFACE ${CMAKE_SOURCE_DIR}/src)
target_compile_options(VantorOptions INTERFACE
    -Wall -Wextra -Werror -Wno-unused-parameter -fno-math-errno -fno-trapping-math)
if(VANTOR_SANITIZE)
    target_compile_options(VantorOptions INTERFACE
        -fsanitize=${VANTOR_SANITIZE} -fno-omit-frame-pointer)
    target_link_options(VantorOptions INTERFACE -fsanitize=${VANTOR_SANITIZE})
endif()
if(VANTOR_PARTIAL)
    target_link_options(VantorOptions INTERFACE -no-pie -Wl,--unresolved-symbols=ignore-all)
endif()

# Sources below the folder itself, without its sub-folders. Files named *_AVX2.cpp hold the
# kernels for processors with AVX2 and FMA; they are chosen at run time.
function(vantor_sources result)
    file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
    if(VANTOR_SKIP)
        list(FILTER sources EXCLUDE REGEX "${VANTOR_SKIP}")
    endif()
    foreach(source IN LISTS sources)
        if(source MATCHES "_AVX2\\.cpp$")
            set_source_files_properties(${source} PROPERTIES COMPILE_OPTIONS "-mavx2;-mfma")
        endif()
    endforeach()
    set(${result} ${sources} PARENT_SCOPE)
endfunction()

# vantor_library(NAME [DEPENDS our folders...] [LIBRARIES packages...])
function(vantor_library name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "DEPENDS;LIBRARIES")
    vantor_sources(sources)
    if(sources)
        add_library(${name} STATIC ${sources})
        target_link_libraries(${name} PUBLIC VantorOptions ${arg_DEPENDS} ${arg_LIBRARIES})
        add_dependencies(${name} CheckFloors)
    else()
        add_library(${name} INTERFACE)
        target_link_libraries(${name} INTERFACE VantorOptions ${arg_DEPENDS} ${arg_LIBRARIES})
    endif()
endfunction()

# vantor_copies(NAME FILES...): copies of the plug-in's library below build/plug-ins, for formats that
# look for it under other names. A host that has loaded an older copy keeps it.
function(vantor_copies name)
    list(TRANSFORM ARGN PREPEND ${CMAKE_BINARY_DIR}/plug-ins/ OUTPUT_VARIABLE copies)
    foreach(copy IN LISTS copies)
        add_custom_command(OUTPUT ${copy} DEPENDS Vantor-1.clap
            COMMAND ${CMAKE_COMMAND} -E rm -f ${copy}
            COMMAND ${CMAKE_COMMAND} -E copy $<TARGET_FILE:Vantor-1.clap> ${copy}
            COMMENT "Copying the plug-in to ${copy}")
    endforeach()
    add_custom_target(${name} ALL DEPENDS ${copies})
endfunction()

# vantor_tests(LIBRARIES...): every *_test.cpp of the folder becomes a program and a test.
function(vantor_tests)
    file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*_test.cpp)
    if(VANTOR_SKIP)
        list(FILTER sources EXCLUDE REGEX "${VANTOR_SKIP}")
    endif()
    foreach(source IN LISTS sources)
        get_filename_component(name ${source} NAME_WE)
        add_executable(${name} ${source})
        target_link_libraries(${name} PRIVATE ${ARGN} GTest::gtest GTest::gmock GTest::gtest_main)
        add_test(NAME ${name} COMMAND ${name})
        set_tests_properties(${name} PROPERTIES TIMEOUT 300)
    endforeach()
endfunction()

# Fails the build when a folder includes one that stands above it or beside it.
add_custom_target(CheckFloors
    COMMAND ${CMAKE_COMMAND} -DSOURCE=${CMAKE_SOURCE_DIR}/src
            -P ${CMAKE_SOURCE_DIR}/cmake/CheckFloors.cmake
    COMMENT "Checking that no folder includes one above it")
