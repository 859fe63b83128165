# The kinds of target that a folder declares: its library, its tests and its benchmarks.

# Adds a folder together with its mirrors in tests/ and bench/.
function(add_subsystem folder)
    set(mirrors ${folder})
    if(WITH_TESTS)
        list(APPEND mirrors tests/${folder})
    endif()
    if(WITH_BENCHMARKS)
        list(APPEND mirrors bench/${folder})
    endif()
    foreach(mirror IN LISTS mirrors)
        if(EXISTS ${PROJECT_SOURCE_DIR}/${mirror}/CMakeLists.txt)
            add_subdirectory(${mirror})
        endif()
    endforeach()
endfunction()

# Precompiled headers for the engine: in its hundreds of small files, the standard headers would take a third
# of the compile time.
set(standardHeaders <algorithm> <array> <atomic> <chrono> <cmath> <functional> <map> <memory> <mutex> <optional>
    <span> <string> <thread> <vector>)
file(CONFIGURE OUTPUT nothing.cpp CONTENT "")

add_library(engine_headers OBJECT EXCLUDE_FROM_ALL ${PROJECT_BINARY_DIR}/nothing.cpp)
target_link_libraries(engine_headers PRIVATE own_code)
target_precompile_headers(engine_headers PRIVATE ${standardHeaders})

if(WITH_TESTS)
    add_executable(engine_test_headers EXCLUDE_FROM_ALL ${PROJECT_BINARY_DIR}/nothing.cpp)
    target_link_libraries(engine_test_headers PRIVATE GTest::gtest_main own_code)
    target_precompile_headers(engine_test_headers PRIVATE ${standardHeaders} <gtest/gtest.h>)
endif()

# Lets a target below the folder use the precompiled headers. Targets that call JUCE can't, since they are
# compiled with other settings.
function(reuse_headers_below folder target headers)
    file(RELATIVE_PATH here ${PROJECT_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
    if(here MATCHES "^${folder}/")
        target_precompile_headers(${target} REUSE_FROM ${headers})
    endif()
endfunction()

# add_subsystem_library(<name> SOURCES <files> CALLS <the libraries that it may call>)
function(add_subsystem_library name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "SOURCES;CALLS")
    add_library(${name} STATIC ${arg_SOURCES})
    target_link_libraries(${name} PUBLIC ${arg_CALLS} PRIVATE own_code)
    reuse_headers_below(engine ${name} engine_headers)
endfunction()

# add_test_program(<name> [THREADED] [DISPLAY] SOURCES <files> CALLS <libraries>)
# It runs on Linux, under Wine and under the address sanitizer; a THREADED one also under the thread
# sanitizer. DISPLAY gives it a virtual screen.
function(add_test_program name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "THREADED;DISPLAY" "" "SOURCES;CALLS")
    add_executable(${name} ${arg_SOURCES})
    target_link_libraries(${name} PRIVATE ${arg_CALLS} test_support own_code)
    reuse_headers_below(tests/engine ${name} engine_test_headers)

    if(SANITIZER STREQUAL "thread" AND NOT arg_THREADED)
        set_target_properties(${name} PROPERTIES EXCLUDE_FROM_ALL ON)
        return()
    endif()

    set(launcher ${CMAKE_CROSSCOMPILING_EMULATOR})
    if(arg_DISPLAY)
        list(PREPEND launcher ${PROJECT_SOURCE_DIR}/scripts/with-display)
        target_sources(${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests/support/display_check.cpp)
    endif()
    add_test(NAME ${FLAVOUR}.${name} COMMAND ${launcher} $<TARGET_FILE:${name}> --gtest_brief=1)
    set_tests_properties(${FLAVOUR}.${name} PROPERTIES TIMEOUT 900)
    if(WIN32 AND arg_DISPLAY)
        set_tests_properties(${FLAVOUR}.${name} PROPERTIES RESOURCE_LOCK wine-display) # see scripts/wine
    endif()
endfunction()

add_custom_target(all_benchmarks)

# add_benchmark_program(<name> SOURCES <files> CALLS <libraries>): bench/run finds it in benchmarks/.
function(add_benchmark_program name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "SOURCES;CALLS")
    add_executable(${name} ${arg_SOURCES})
    target_link_libraries(${name} PRIVATE ${arg_CALLS} bench_support own_code)
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/benchmarks)
    add_dependencies(all_benchmarks ${name})
endfunction()
