# Writes the kinds of stored records into one C++ table. They are found by the DOCUMENT(...) beside their descriptions.
file(GLOB_RECURSE headers CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/*.h)
set(declarations "")
set(kinds "")
foreach(header ${headers})
    file(STRINGS ${header} documents REGEX "^DOCUMENT\\([A-Za-z]+\\)")
    if(NOT documents)
        continue()
    endif()
    if(NOT header MATCHES "/src/domain/records/")
        message(FATAL_ERROR "${header} describes a stored record. Move it to src/domain/records: deletion, copies and the "
            "search know what stands there.")
    endif()
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${header})
    foreach(document ${documents})
        string(REGEX REPLACE "^DOCUMENT\\(([A-Za-z]+)\\).*" "\\1" record ${document})
        # Only named, so that a change of a record is no change of the table.
        string(APPEND declarations "struct ${record};\nDOCUMENT(${record})\n")
        list(APPEND kinds "&document_kind(static_cast<const ${record}*>(nullptr))")
    endforeach()
endforeach()
list(JOIN kinds ",\n            " kinds)
set(documents_table ${CMAKE_BINARY_DIR}/documents_table.cpp)
file(CONFIGURE OUTPUT ${documents_table} @ONLY CONTENT [[
#include "core/describe.h"
#include "core/store/documents.h"

namespace vellamor
{

@declarations@
std::vector<const store::DocumentKind*> store::document_kinds()
{
    return {@kinds@};
}

}
]])
