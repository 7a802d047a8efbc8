# The few functions with which a folder declares what it is.
find_package(Threads REQUIRED)
find_package(GTest REQUIRED)
include(GoogleTest)

# Two precompiled headers serve the whole engine: one for sources, one for tests.
add_library(engine_headers OBJECT "${CMAKE_SOURCE_DIR}/cmake/empty.cpp")
target_precompile_headers(engine_headers PRIVATE "${CMAKE_SOURCE_DIR}/cmake/precompiled.h")
add_library(test_headers OBJECT "${CMAKE_SOURCE_DIR}/cmake/empty.cpp")
target_precompile_headers(test_headers PRIVATE "${CMAKE_SOURCE_DIR}/cmake/precompiled.h"
                          <gtest/gtest.h>)
target_link_libraries(test_headers PRIVATE GTest::gtest)
# Optimising a test takes longer than running it.
set(MERIDANE_TEST_OPTIONS "$<$<CONFIG:RelWithDebInfo>:-O0>")
target_compile_options(test_headers PRIVATE ${MERIDANE_TEST_OPTIONS})

# Adds every folder at or below `root` that has a CMakeLists.txt of its own.
function(meridane_add_folders root)
  file(GLOB_RECURSE lists CONFIGURE_DEPENDS "${CMAKE_SOURCE_DIR}/${root}/CMakeLists.txt")
  foreach(list IN LISTS lists)
    cmake_path(GET list PARENT_PATH folder)
    add_subdirectory("${folder}")
  endforeach()
endfunction()

# Collects the sources of this folder and of those below it that are no library of their own.
function(meridane_sources out_sources out_tests)
  file(GLOB_RECURSE all CONFIGURE_DEPENDS "${CMAKE_CURRENT_SOURCE_DIR}/*.cpp")
  file(GLOB_RECURSE inner CONFIGURE_DEPENDS "${CMAKE_CURRENT_SOURCE_DIR}/*/CMakeLists.txt")
  foreach(list IN LISTS inner)
    cmake_path(GET list PARENT_PATH folder)
    foreach(source IN LISTS all)
      cmake_path(IS_PREFIX folder "${source}" is_inner)
      if(is_inner)
        list(REMOVE_ITEM all "${source}")
      endif()
    endforeach()
  endforeach()
  set(tests ${all})
  list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
  list(FILTER all EXCLUDE REGEX "_test\\.cpp$")
  set(${out_sources} ${all} PARENT_SCOPE)
  set(${out_tests} ${tests} PARENT_SCOPE)
endfunction()

# Declares the library of this folder and the test program <name>_test of its *_test.cpp files.
#   LINKS       libraries whose headers ours include
#   INNER_LINKS libraries that only our sources include; what uses ours needs nothing of them
#   TEST_LINKS  what only the tests need
#   WINDOWS     shows windows: not built with the thread sanitizer
#   STATIC      becomes a part of each program that links it, as helpers of tests do
#   THREADS     its tests also run under the thread sanitizer
function(meridane_library name)
  cmake_parse_arguments(ARG "WINDOWS;THREADS;STATIC" "" "LINKS;INNER_LINKS;TEST_LINKS" ${ARGN})
  if(ARG_WINDOWS AND NOT MERIDANE_WINDOWS)
    return()
  endif()
  meridane_sources(sources tests)
  if(NOT sources)  # a library whose headers came first
    set(sources "${CMAKE_SOURCE_DIR}/cmake/empty.cpp")
  endif()
  set(type SHARED)
  if(ARG_STATIC)
    set(type STATIC)
  endif()
  add_library(${name} ${type} ${sources})
  set_target_properties(${name} PROPERTIES OUTPUT_NAME "meridane_${name}" DEFINE_SYMBOL ""
                                           LINKER_LANGUAGE CXX)
  target_include_directories(${name} PUBLIC "${CMAKE_SOURCE_DIR}/src")
  target_link_libraries(${name} PUBLIC ${ARG_LINKS} Threads::Threads PRIVATE ${ARG_INNER_LINKS})
  if(NOT ARG_INNER_LINKS)  # their definitions would not fit the shared header
    target_precompile_headers(${name} REUSE_FROM engine_headers)
  endif()
  if(tests AND (ARG_THREADS OR NOT MERIDANE_SANITIZE STREQUAL "thread"))
    meridane_test(${name}_test SOURCES ${tests} LINKS ${name} ${ARG_TEST_LINKS})
  endif()
endfunction()

# A test program, which may use all of src/testing; each of its tests is a test of its own to ctest.
function(meridane_test name)
  cmake_parse_arguments(ARG "" "" "SOURCES;LINKS" ${ARGN})
  add_executable(${name} ${ARG_SOURCES})
  target_link_libraries(${name} PRIVATE ${ARG_LINKS} testing GTest::gtest GTest::gtest_main)
  target_compile_options(${name} PRIVATE ${MERIDANE_TEST_OPTIONS})
  target_precompile_headers(${name} REUSE_FROM test_headers)
  # The same everywhere, whatever display, language and time zone the machine has.
  set_target_properties(${name} PROPERTIES CROSSCOMPILING_EMULATOR
                        "env;QT_QPA_PLATFORM=offscreen;LC_ALL=C.UTF-8;TZ=UTC")
  gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT 300)
endfunction()

# Builds the runnable tree, without tests. What lies in the tree is its dependency.
add_custom_target(runnable)

# A program of the runnable tree. One that shows windows is not built with sanitizers; the tests of its
# libraries are.
function(meridane_program name)
  cmake_parse_arguments(ARG "WINDOWS" "" "SOURCES;LINKS" ${ARGN})
  if(ARG_WINDOWS AND MERIDANE_SANITIZE)
    return()
  endif()
  add_executable(${name} ${ARG_SOURCES})
  target_link_libraries(${name} PRIVATE ${ARG_LINKS})
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY "${MERIDANE_TREE}/bin")
  add_dependencies(runnable ${name})
endfunction()

# <name>_benchmark.cpp of benchmarks/ as a program: measures us and a named peer side by side, and may
# use src/testing. Built on request only (target "benchmarks"), and where the machine has the peer's
# library.
add_custom_target(benchmarks)
function(meridane_benchmark name)
  cmake_parse_arguments(ARG "" "PEER" "LINKS" ${ARGN})
  if(ARG_PEER)
    find_library(PEER_${ARG_PEER} ${ARG_PEER})
    if(NOT PEER_${ARG_PEER})
      return()
    endif()
    list(APPEND ARG_LINKS "${PEER_${ARG_PEER}}")
  endif()
  add_executable(${name}_benchmark EXCLUDE_FROM_ALL ${name}_benchmark.cpp)
  target_link_libraries(${name}_benchmark PRIVATE ${ARG_LINKS} testing)
  set_target_properties(${name}_benchmark PROPERTIES
                        RUNTIME_OUTPUT_DIRECTORY "${CMAKE_BINARY_DIR}/benchmarks")
  add_dependencies(benchmarks ${name}_benchmark)
endfunction()
