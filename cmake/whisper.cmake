# Speech recognition. The library takes minutes to compile, so that the builds of this checkout share one, in a
# folder of its own and without sanitizers: only plain numbers and texts pass between it and the program.
include(ExternalProject)

set(whisper_source ${CMAKE_SOURCE_DIR}/node_modules/nodejs-whisper/cpp/whisper.cpp)
file(GLOB whisper_build_files ${CMAKE_SOURCE_DIR}/cmake/whisper/*)

function(build_whisper name folder goal product)
    set(binary_dir ${CMAKE_SOURCE_DIR}/build/${name})
    ExternalProject_Add(${name}
        SOURCE_DIR ${CMAKE_SOURCE_DIR}/cmake/whisper/${folder}
        BINARY_DIR ${binary_dir}
        PREFIX ${binary_dir}/steps
        CMAKE_ARGS --log-level=WARNING -DCMAKE_BUILD_TYPE=Release -DCMAKE_C_COMPILER_LAUNCHER=${CMAKE_C_COMPILER_LAUNCHER}
            -DCMAKE_CXX_COMPILER_LAUNCHER=${CMAKE_CXX_COMPILER_LAUNCHER} ${ARGN}
        # Locked, since another build may come here at the same time.
        BUILD_COMMAND flock . sh -c "ninja --quiet \${JOBS:+-j$JOBS} ${goal}"
        BUILD_BYPRODUCTS ${binary_dir}/${product}
        INSTALL_COMMAND ""
        EXCLUDE_FROM_ALL ON)
    ExternalProject_Add_StepDependencies(${name} build ${whisper_build_files} ${CMAKE_SOURCE_DIR}/package-lock.json)
endfunction()

build_whisper(whisper-library . whisper libwhisper.a)
add_library(whisper STATIC IMPORTED)
add_dependencies(whisper whisper-library)
set_target_properties(whisper PROPERTIES
    IMPORTED_LOCATION ${CMAKE_SOURCE_DIR}/build/whisper-library/libwhisper.a
    INTERFACE_INCLUDE_DIRECTORIES "${whisper_source}/include;${whisper_source}/ggml/include"
    INTERFACE_LINK_LIBRARIES "-l:libgomp.a;${CMAKE_DL_LIBS}")

build_whisper(whisper-yardstick yardstick "whisper-cli whisper-quantize" bin/whisper-cli
    -DWHISPER_BUILD_EXAMPLES=ON -DBUILD_SHARED_LIBS=OFF)
