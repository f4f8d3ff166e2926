# What an AI is asked stands in text files, src/COMPONENT/AREA/prompts/NAME.txt. The code of the area includes
# "COMPONENT/AREA/prompts.h" and finds each text as prompts::NAME.
file(GLOB files CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/*/*/prompts/*.txt)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${files})
set(areas "")
foreach(file ${files})
    file(RELATIVE_PATH area ${CMAKE_SOURCE_DIR}/src ${file})
    cmake_path(GET file STEM name)
    string(REGEX REPLACE "/prompts/.*" "" area ${area})
    string(TOUPPER ${name} name)
    file(READ ${file} text)
    string(REGEX REPLACE "\n$" "" text "${text}")
    list(APPEND areas ${area})
    # Not inline: each area may have texts of the same name.
    string(APPEND texts_${area} "constexpr std::string_view ${name} = R\"prompt(${text})prompt\";\n")
endforeach()
list(REMOVE_DUPLICATES areas)
foreach(area ${areas})
    set(texts "${texts_${area}}")
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/prompts/${area}/prompts.h @ONLY CONTENT [[
#pragma once

#include <string_view>

namespace vellamor::prompts
{

@texts@
}
]])
endforeach()
include_directories(${CMAKE_BINARY_DIR}/prompts)
