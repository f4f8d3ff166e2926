# Writes lists, one word or clue a line, into one C++ table: word_lists(LIBRARY FOLDER NAMESPACE [FILE...]) with the
# lists of the folder, which stands in src, and further files. core/word_lists.h tells how they are read.
function(word_lists library folder namespace)
    file(GLOB files CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/${folder}/*.txt)
    list(APPEND files ${ARGN})
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${files})
    set(entries "")
    foreach(file ${files})
        get_filename_component(name ${file} NAME_WE)
        file(READ ${file} words)
        string(APPEND entries "    {\"${name}\", R\"words(${words})words\"sv},\n")
    endforeach()
    set(table ${CMAKE_BINARY_DIR}/${namespace}_word_lists.cpp)
    file(CONFIGURE OUTPUT ${table} @ONLY CONTENT [[
#include "core/word_lists.h"

using namespace std::string_view_literals;

static constexpr vellamor::WordListFile table[] = {
@entries@};

namespace vellamor::@namespace@
{

std::span<const WordListFile> word_list_files() { return table; }

}
]])
    target_sources(${library} PRIVATE ${table})
endfunction()

# Which words are ordinary ones is known from the list by which Tesseract reads Spanish. Folded as the detector of
# patient data does it, in privacy/detector/words.h.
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

word_lists(domain domain/spanish/claims/words claims)
word_lists(domain domain/spanish/familiar/words familiar)
word_lists(domain domain/spanish/spoken/words spoken)
word_lists(domain domain/spanish/rewritings/words compared)
word_lists(privacy privacy/detector/words privacy ${ordinary_words})
