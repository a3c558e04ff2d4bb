# What the data folder holds beyond data/Vantor-1.data: files that the build makes or fetches. They
# gather in the folder `madeData`, and `madeFiles` lists them.
set(madeData ${CMAKE_BINARY_DIR}/made-data)

# The fonts, from their packages, with their licences.
set(fonts ${madeData}/Data/Fonts)
file(MAKE_DIRECTORY ${fonts})
foreach(weight Regular Medium SemiBold Bold)
    configure_file(/usr/share/fonts/opentype/inter/Inter-${weight}.otf ${fonts}/ COPYONLY)
endforeach()
configure_file(/usr/share/doc/fonts-inter/copyright ${fonts}/Inter-Licence.txt COPYONLY)
configure_file(/usr/share/fonts/truetype/ttf-bitstream-vera/Vera.ttf ${fonts}/ COPYONLY)
configure_file(/usr/share/doc/ttf-bitstream-vera/copyright ${fonts}/Vera-Licence.txt COPYONLY)

# The texts and dialogs.
file(GLOB_RECURSE localeSources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/data/locale/*)
set(localeArchive ${madeData}/Data/Locale/en.tolvane-locale)
add_custom_command(OUTPUT ${localeArchive} DEPENDS PackLocale ${localeSources}
    COMMAND PackLocale ${CMAKE_SOURCE_DIR}/data/locale ${madeData}/Data/Locale
    COMMENT "Packing the locale" VERBATIM)
set(madeFiles ${localeArchive})

# The factory sounds.
file(GLOB soundTables CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/data/sounds/*.txt)
set(soundsStamp ${CMAKE_BINARY_DIR}/sounds.stamp)
add_custom_command(OUTPUT ${soundsStamp} DEPENDS MakeSounds ${soundTables}
    COMMAND MakeSounds ${CMAKE_SOURCE_DIR}/data/sounds ${madeData}
    COMMAND ${CMAKE_COMMAND} -E touch ${soundsStamp}
    COMMENT "Making the factory sounds" VERBATIM)
list(APPEND madeFiles ${soundsStamp})

# The lists of automatable parameters.
set(parametersStamp ${CMAKE_BINARY_DIR}/parameters.stamp)
add_custom_command(OUTPUT ${parametersStamp} DEPENDS WriteParameterLists
    COMMAND WriteParameterLists ${madeData}/Support
    COMMAND ${CMAKE_COMMAND} -E touch ${parametersStamp}
    COMMENT "Writing the lists of automatable parameters" VERBATIM)
list(APPEND madeFiles ${parametersStamp})

# The skins and their pictures.
set(skinsStamp ${CMAKE_BINARY_DIR}/skins.stamp)
add_custom_command(OUTPUT ${skinsStamp} DEPENDS WriteSkins
    COMMAND WriteSkins ${madeData}/Data
    COMMAND ${CMAKE_COMMAND} -E touch ${skinsStamp}
    COMMENT "Writing the skins" VERBATIM)
list(APPEND madeFiles ${skinsStamp})
