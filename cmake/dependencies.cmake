# The libraries that we call: JUCE, FreeType, FFTW, snappy, libebur128 and GoogleTest.
find_package(Threads REQUIRED)
if(NOT WIN32)
    list(PREPEND CMAKE_PREFIX_PATH ${PROJECT_SOURCE_DIR}/build/linux-libraries) # scripts/build-linux-libraries
    find_package(Freetype REQUIRED)
endif()

# Linked statically: a host or another plug-in may hold the same library, and FFTW's planner is not
# thread-safe.
function(add_static_dependency name header)
    find_library(${name}_ARCHIVE lib${name}.a REQUIRED)
    find_path(${name}_HEADERS ${header} REQUIRED)
    add_library(dependency::${name} STATIC IMPORTED)
    set_target_properties(dependency::${name} PROPERTIES
        IMPORTED_LOCATION ${${name}_ARCHIVE}
        INTERFACE_INCLUDE_DIRECTORIES ${${name}_HEADERS})
endfunction()
add_static_dependency(fftw3 fftw3.h)
add_static_dependency(snappy snappy.h)
add_static_dependency(ebur128 ebur128.h)

if(WITH_TESTS)
    set(BUILD_GMOCK OFF)
    set(INSTALL_GTEST OFF)
    add_subdirectory(/usr/src/googletest googletest EXCLUDE_FROM_ALL SYSTEM)
    target_compile_options(gtest PRIVATE -Wno-restrict) # a false alarm of GCC 12
endif()

# Debian's JUCE has faults that users notice, so we build from a copy with the patches of cmake/juce/.
file(GLOB patches CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/cmake/juce/*.patch)
set(patcher ${PROJECT_SOURCE_DIR}/scripts/patch-juce)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${patches} ${patcher})
execute_process(COMMAND ${patcher} ${PROJECT_BINARY_DIR}/juce COMMAND_ERROR_IS_FATAL ANY)
set(JUCE_DIR ${PROJECT_BINARY_DIR}/juce)
# Else Debian's JUCE asks pkg-config for libpng and libjpeg, and cuts the answer at the blanks of our path.
add_library(juce::pkgconfig_JUCE_IMG_LINUX_DEPS INTERFACE IMPORTED)
find_package(JUCE 7.0.5 CONFIG REQUIRED)
# Debian's JUCE comes without its own copies of these two. On Linux the module loads the system's libpng, and
# has libjpeg linked in, which scripts/build-linux-libraries builds.
find_package(PNG REQUIRED)
add_static_dependency(jpeg jpeglib.h)

# JUCE's modules, compiled once for the module, the host and the tests.
add_library(juce_modules STATIC)
target_link_libraries(juce_modules PRIVATE
    juce::juce_audio_formats juce::juce_audio_processors juce::juce_dsp juce::juce_gui_basics
    PNG::PNG dependency::jpeg)
target_compile_definitions(juce_modules
    PUBLIC
        JUCE_DISPLAY_SPLASH_SCREEN=0 # allowed under the GPL
        JUCE_WEB_BROWSER=0
        JUCE_USE_CURL=0
        JUCE_USE_FLAC=0
        JUCE_USE_OGGVORBIS=0
        JUCE_USE_DIRECTWRITE=0       # JUCE has it for MSVC only
        JUCE_USE_XSHM=1              # without it, some clicks show only when the mouse moves again
        JUCE_PLUGINHOST_VST3=1       # for the host
        JUCE_MODAL_LOOPS_PERMITTED=1 # the host and the tests run the message loop for a while
        # On Linux some of JUCE's own assertions fail in any host. They are printed, and never stop a debugger.
        $<$<CONFIG:Debug>:JUCE_DISABLE_ASSERTIONS=1>
        $<$<CONFIG:Debug>:JUCE_LOG_ASSERTIONS=1>
    INTERFACE $<TARGET_PROPERTY:juce_modules,COMPILE_DEFINITIONS>)
target_include_directories(juce_modules SYSTEM INTERFACE $<TARGET_PROPERTY:juce_modules,INCLUDE_DIRECTORIES>)
target_compile_options(juce_modules PRIVATE -ffunction-sections)

# This is by far the slowest file to compile, and holds no signal processing, so it is optimised less. Screen
# readers are told the plug-in's name.
set_source_files_properties(${JUCE_MODULES_DIR}/juce_gui_basics/juce_gui_basics.cpp PROPERTIES
    COMPILE_OPTIONS -O1 COMPILE_DEFINITIONS JucePlugin_Name="${PROJECT_NAME}")
