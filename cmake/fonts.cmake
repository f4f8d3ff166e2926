# Makes the fonts in which videos are written and logos are drawn part of the programs.
set(declarations "")
set(entries "")
set(number 0)
set(fonts "")
foreach(family Sans Serif Mono)
    foreach(weight 400Regular 600SemiBold 700Bold)
        string(TOLOWER ibm-plex-${family} folder)
        file(GLOB font ${CMAKE_SOURCE_DIR}/node_modules/@expo-google-fonts/${folder}/${weight}/*.ttf)
        if(NOT font)
            message(FATAL_ERROR "The font ${folder} ${weight} is missing: npm ci installs it.")
        endif()
        cmake_path(GET font FILENAME name)
        string(SUBSTRING ${weight} 0 3 heaviness)
        string(APPEND declarations "asm(\".section .rodata\\nfont_${number}: .incbin \\\"${font}\\\"\\nfont_${number}_end: .byte 0\\n.text\");\n"
            "extern \"C\" const char font_${number}[], font_${number}_end[];\n")
        string(APPEND entries
            "    {\"${name}\", \"IBM Plex ${family}\", ${heaviness}, {font_${number}, font_${number}_end}},\n")
        list(APPEND fonts ${font})
        math(EXPR number "${number} + 1")
    endforeach()
endforeach()
set(fonts_table ${CMAKE_BINARY_DIR}/fonts_table.cpp)
file(CONFIGURE OUTPUT ${fonts_table} @ONLY CONTENT [[
#include "core/fonts.h"

@declarations@
static const vellamor::FontFile table[] = {
@entries@};

std::span<const vellamor::FontFile> vellamor::packed_fonts() { return table; }
]])
set_source_files_properties(${fonts_table} PROPERTIES OBJECT_DEPENDS "${fonts}")
