# How everything is compiled: language, visibility, cache, sanitizers.
set(FLAVOUR linux CACHE STRING "The preset's name: it prefixes the tests and names the folder in dist/")
set(SANITIZER "" CACHE STRING "Empty, address or thread")
option(WITH_TESTS "Off for a machine that has only what the module needs" ON)

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

find_program(CCACHE ccache)
if(CCACHE)
    # By default ccache reuses no file with __DATE__, as in juce_core, none with a precompiled header, and none of
    # another clone. A debugger needs that last rule, or it opens the other clone's sources.
    if(NOT CMAKE_BUILD_TYPE STREQUAL "Debug")
        set(reuseOtherClones CCACHE_NOHASHDIR=1)
    endif()
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_SLOPPINESS=time_macros,pch_defines ${reuseOtherClones}
        CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} ${CCACHE})
endif()

if(SANITIZER)
    add_compile_options(-O1 -g1 -fno-omit-frame-pointer -fsanitize=${SANITIZER})
    add_compile_definitions(_GLIBCXX_ASSERTIONS)
    add_link_options(-fsanitize=${SANITIZER})
endif()

# Include path and warnings for our own code. The libraries that are compiled along with it go without.
add_library(own_code INTERFACE)
target_include_directories(own_code INTERFACE ${PROJECT_SOURCE_DIR})
target_compile_options(own_code INTERFACE -Wall -Wextra -Wpedantic -Wshadow=local -Woverloaded-virtual)
if(SANITIZER STREQUAL "address")
    set(undefined -fsanitize=undefined,float-cast-overflow -fno-sanitize=vptr -fno-sanitize-recover=all)
    target_compile_options(own_code INTERFACE ${undefined})
    add_link_options(${undefined})
endif()

# GCC 12 warns falsely of overlaps and overflows in plain assignments to a std::string. Only the tests where
# this happens take these options.
set(FALSE_STRING_ALARMS_OFF -Wno-restrict -Wno-stringop-overflow -Wno-array-bounds)

if(WIN32 OR SANITIZER OR NOT WITH_TESTS)
    set(WITH_BENCHMARKS OFF)
else()
    set(WITH_BENCHMARKS ON)
endif()
