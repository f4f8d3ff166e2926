# Writes the SQL files of src/core/store/migrations into one C++ table.
file(GLOB files CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/core/store/migrations/*.sql)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${files})
set(entries "")
foreach(file ${files})
    get_filename_component(stem ${file} NAME_WE)
    string(REGEX MATCH "^0*([1-9][0-9]*)_(.+)$" _ ${stem})
    set(version ${CMAKE_MATCH_1})
    set(name ${CMAKE_MATCH_2})
    if(version STREQUAL last_version)
        message(FATAL_ERROR "${last_file} and ${file} have the same number. Give the one that hasn't shipped yet a number "
            "that is free: each runs once, in the order of the numbers.")
    endif()
    set(last_version ${version})
    set(last_file ${file})
    file(READ ${file} sql)
    string(APPEND entries "    {${version}, \"${name}\", R\"sql(${sql})sql\"},\n")
endforeach()
set(migrations_table ${CMAKE_BINARY_DIR}/migrations_table.cpp)
file(CONFIGURE OUTPUT ${migrations_table} @ONLY CONTENT [[
#include "core/store/migrations.h"

static constexpr vellamor::Migration table[] = {
@entries@};

std::span<const vellamor::Migration> vellamor::migrations() { return table; }
]])
