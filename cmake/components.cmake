# Every folder of src/ that holds a component.cpp is a component. Here they are found, and written into the table by
# which the program lets them register themselves.

# A library of a folder's files, and a program of the tests that stand beside them.
function(vellamor_library name)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS src/${name}/*.cpp)
    set(tests ${sources})
    set(benches ${sources})
    list(FILTER sources EXCLUDE REGEX "_(test|bench|main)\\.cpp$")
    list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
    list(FILTER benches INCLUDE REGEX "_bench\\.cpp$")
    target_sources(vellamor-bench PRIVATE ${benches})
    target_link_libraries(vellamor-bench PRIVATE ${name})

    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC src)
    target_link_libraries(${name} PUBLIC ${ARGN})
    if(name STREQUAL core)
        target_precompile_headers(core PRIVATE <core/pch.h>)
    else()
        target_precompile_headers(${name} REUSE_FROM core)
    endif()

    if(tests AND VELLAMOR_SANITIZE)
        add_executable(${name}_tests ${tests})
        target_link_libraries(${name}_tests PRIVATE ${name} GTest::gtest_main)
        target_precompile_headers(${name}_tests REUSE_FROM core)
        # Tests name the files they read from the top folder on. __FILE__ may name another checkout, now deleted, from
        # which the compiler's cache has the object.
        gtest_discover_tests(${name}_tests DISCOVERY_MODE PRE_TEST WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}
            PROPERTIES TIMEOUT 600 ENVIRONMENT VELLAMOR_EQUAL_PRIORITY=1)
    endif()
endfunction()

# In the order of their start; one that isn't named here starts last.
set(components privacy ai capture media analysis evidence editorial library slides brand)
file(GLOB found CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}/src src/*/component.cpp)
list(TRANSFORM found REPLACE "/component.cpp$" "")
list(APPEND components ${found})
list(REMOVE_DUPLICATES components)

set(declarations "")
set(entries "&vellamor::register_core, &vellamor::register_domain")
foreach(component ${components})
    string(APPEND declarations "#include \"${component}/component.h\"\n")
    string(APPEND entries ", &vellamor::${component}::register_component")
endforeach()
set(components_table ${CMAKE_BINARY_DIR}/components_table.cpp)
file(CONFIGURE OUTPUT ${components_table} @ONLY CONTENT [[
#include "app/components.h"
#include "core/methods.h"
#include "domain/methods.h"
@declarations@
static constexpr vellamor::app::RegisterComponent table[] = {@entries@};

std::span<const vellamor::app::RegisterComponent> vellamor::app::components() { return table; }
]])
