# Writes the lists of src/privacy/detector/words, one word a line, into one C++ table.
file(GLOB files CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/privacy/detector/words/*.txt)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${files})

# Which words are ordinary ones is known from the list by which Tesseract reads Spanish. Folded as words.h does it.
set(ordinary_words ${CMAKE_BINARY_DIR}/words/ordinary.txt)
if(NOT EXISTS ${ordinary_words})
    file(GLOB spanish /usr/share/tesseract-ocr/*/tessdata/spa.traineddata)
    file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/words)
    set(model ${CMAKE_BINARY_DIR}/words/spa)
    set(fold "y/àáâäèéêëìíîïòóôöùúûüçñ/aaaaeeeeiiiioooouuuucn/")
    execute_process(COMMAND combine_tessdata -u ${spanish} ${model}. OUTPUT_QUIET ERROR_QUIET COMMAND_ERROR_IS_FATAL ANY)
    execute_process(COMMAND dawg2wordlist ${model}.lstm-unicharset ${model}.lstm-word-dawg ${model}.txt
        OUTPUT_QUIET ERROR_QUIET COMMAND_ERROR_IS_FATAL ANY)
    execute_process(COMMAND env LC_ALL=C.UTF-8 sed -n "${fold}; /^[a-z]\\{3,\\}$/p" ${model}.txt
        OUTPUT_FILE ${ordinary_words} COMMAND_ERROR_IS_FATAL ANY)
endif()
list(APPEND files ${ordinary_words})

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
