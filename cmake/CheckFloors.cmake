# Checks every #include below src/: a folder may include itself and what stands on a lower floor.
set(floors
    "0:Platform" "0:PluginABI"
    "1:AM_STD"
    "2:AM_Files"
    "3:AudioModulesFrame"
    "4:ObjectLibrary" "4:ObjectLibrary/MidiModules"
    "5:Projects/Vantor"
    "6:AM_View"
    "7:presets" "7:soundsets" "7:wavetables"
    "8:AM_View/Controls"
    "9:AM_CLAP" "9:AM_VST3" "9:AM_VST" "9:AM_VST/common" "9:AM_AAX")

# The folder in the list that a path lies in, and its floor.
function(locate path folder floor)
    set(best "")
    set(level -1)
    foreach(entry IN LISTS floors)
        string(REPLACE ":" ";" entry "${entry}")
        list(GET entry 1 name)
        string(LENGTH "${name}" length)
        string(LENGTH "${best}" bestLength)
        string(FIND "${path}" "${name}/" at)
        if(at EQUAL 0 AND length GREATER bestLength)
            set(best "${name}")
            list(GET entry 0 level)
        endif()
    endforeach()
    set(${folder} "${best}" PARENT_SCOPE)
    set(${floor} ${level} PARENT_SCOPE)
endfunction()

file(GLOB_RECURSE sources RELATIVE ${SOURCE} ${SOURCE}/*.h ${SOURCE}/*.cpp)
foreach(source IN LISTS sources)
    locate("${source}" folder floor)
    file(STRINGS ${SOURCE}/${source} includes REGEX "^ *# *include +\"")
    foreach(line IN LISTS includes)
        string(REGEX REPLACE ".*\"(.*)\".*" "\\1" path "${line}")
        locate("${path}" otherFolder otherFloor)
        if(path MATCHES "^\\.\\./")
            message(SEND_ERROR "src/${source} includes \"${path}\": name it from src/")
        elseif(otherFloor GREATER_EQUAL floor AND NOT otherFolder STREQUAL folder
               AND NOT otherFolder STREQUAL "${folder}/common")
            message(SEND_ERROR "src/${source} (floor ${floor}) may not include \"${path}\" "
                               "(floor ${otherFloor})")
        endif()
    endforeach()
    if(floor GREATER 0)
        file(STRINGS ${SOURCE}/${source} system
             REGEX "^ *# *include +<(unistd|dlfcn|fcntl|poll|pthread|sched|pwd|sys/|xcb/)")
        if(system)
            message(SEND_ERROR "src/${source} includes a system header; only Platform does: ${system}")
        endif()
    endif()
endforeach()
