# How everything is compiled: C++20, warnings are errors, one precompiled header, ccache.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

set(MERIDANE_SANITIZE "" CACHE STRING "Empty, 'address' (with undefined behaviour) or 'thread'")
# The thread sanitizer cannot see the window toolkit's locks: its build has nothing that shows windows.
if(MERIDANE_SANITIZE STREQUAL "thread")
  set(MERIDANE_WINDOWS OFF)
else()
  set(MERIDANE_WINDOWS ON)
endif()

if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE RelWithDebInfo)
endif()
set(CMAKE_CXX_FLAGS_RELWITHDEBINFO "-O2 -g1")

# Programs are compiled like libraries, so that all share the same precompiled headers.
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_COMPILE_OPTIONS_PIE "-fPIC")

add_compile_options(-Wall -Wextra -Wnon-virtual-dtor -Woverloaded-virtual -Werror)
# The optimiser overlooks the flag by which a string knows that a buffer is not its own.
add_compile_options("$<$<CONFIG:RelWithDebInfo>:-Wno-free-nonheap-object>")
if(MERIDANE_SANITIZE)
  # Instrumented code looks wrong to this warning; the plain build has it.
  add_compile_options(-Wno-maybe-uninitialized)
endif()
if(MERIDANE_SANITIZE STREQUAL "address")
  add_compile_options(-Og -fsanitize=address,undefined -fno-sanitize-recover=all
                      -fno-omit-frame-pointer)
  add_link_options(-fsanitize=address,undefined)
elseif(MERIDANE_SANITIZE STREQUAL "thread")
  add_compile_options(-Og -fsanitize=thread -Wno-tsan)
  add_link_options(-fsanitize=thread)
endif()

# The runnable tree: programs and their libraries side by side, found wherever it is copied.
set(MERIDANE_TREE "${CMAKE_BINARY_DIR}/meridane")
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY "${MERIDANE_TREE}/bin")
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY "${CMAKE_BINARY_DIR}/tests")
set(CMAKE_BUILD_RPATH_USE_ORIGIN ON)
set(CMAKE_SKIP_RPATH OFF)

find_program(CCACHE ccache)
if(CCACHE)
  # The sloppiness is what precompiled headers need; equal sources in two checkouts hit alike.
  add_compile_options(-fpch-preprocess)
  set(CMAKE_CXX_COMPILER_LAUNCHER
      env "CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime"
      "CCACHE_BASEDIR=${CMAKE_SOURCE_DIR}" CCACHE_NOHASHDIR=1 "${CCACHE}")
endif()
