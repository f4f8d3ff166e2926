# Builds the page and packs it into ${page_table}. Its types come from ui/src/api/contracts.ts, which ./dev build
# brings up to date first.
file(GLOB_RECURSE page_sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/ui/src/* ${CMAKE_SOURCE_DIR}/ui/public/*)
list(FILTER page_sources EXCLUDE REGEX "\\.test\\.tsx?$")
set(page_table ${CMAKE_BINARY_DIR}/page_table.cpp)
add_custom_command(OUTPUT ${page_table}
    COMMAND ${CMAKE_COMMAND} -E env PAGE_DIR=${CMAKE_BINARY_DIR}/page node node_modules/vite/bin/vite.js build ui --logLevel warn
    COMMAND node ui/embed.mjs ${CMAKE_BINARY_DIR}/page ${page_table}
    DEPENDS ${page_sources} ui/index.html ui/embed.mjs ui/licenses.ts ui/vite.config.ts package-lock.json packages.txt
    WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}
    COMMENT "Building the page" VERBATIM)
