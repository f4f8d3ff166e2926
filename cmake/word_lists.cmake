# Writes the lists of src/privacy/detector/words, one word a line, into one C++ table.
file(GLOB files CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/privacy/detector/words/*.txt)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${files})
set(entries "")
foreach(file ${files})
    get_filename_component(name ${file} NAME_WE)
    file(READ ${file} words)
    string(APPEND entries "    {\"${name}\", R\"words(${words})words\"sv},\n")
endforeach()
set(word_lists_table ${CMAKE_BINARY_DIR}/word_lists_table.cpp)
file(CONFIGURE OUTPUT ${word_lists_table} @ONLY CONTENT [[
#include "privacy/detector/word_lists.h"

using namespace std::string_view_literals;

static constexpr vellamor::privacy::WordListFile table[] = {
@entries@};

std::span<const vellamor::privacy::WordListFile> vellamor::privacy::word_list_files() { return table; }
]])
