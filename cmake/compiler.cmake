# Compiler and linker settings shared by every target.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_LINK_DEPENDS_NO_SHARED ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR})
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR})

# A parent project or a user may hide symbols and rename debug libraries, but Zelk's libraries find each other's by
# name.
if(CMAKE_CXX_VISIBILITY_PRESET)
  set(CMAKE_CXX_VISIBILITY_PRESET default)
endif()
set(CMAKE_DEBUG_POSTFIX "")

# CMake does not optimise without a build type, and a page then takes seven times as long. A parent project keeps the
# type that it has, and its own flags come after these.
get_property(has_many_types GLOBAL PROPERTY GENERATOR_IS_MULTI_CONFIG)
if(NOT CMAKE_BUILD_TYPE AND NOT has_many_types)
  if(PROJECT_IS_TOP_LEVEL)
    set(CMAKE_BUILD_TYPE Release CACHE STRING "Release, Debug, RelWithDebInfo or MinSizeRel" FORCE)
  else()
    string(PREPEND CMAKE_CXX_FLAGS "-O3 -DNDEBUG ")
  endif()
endif()

if(NOT DEFINED CMAKE_CXX_COMPILER_LAUNCHER)
  find_program(ZELK_CCACHE ccache)
  if(ZELK_CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER ${ZELK_CCACHE})
  endif()
endif()

# Results must not depend on the machine, so no fused multiply-add.
add_compile_options(-Wall -Wextra -ffp-contract=off)

# The folder of the checkout stays out of the binaries, so that several checkouts share one compiler cache.
add_compile_options(-fmacro-prefix-map=${PROJECT_SOURCE_DIR}/=)

# When it optimises, GCC takes the payload of every empty std::optional for an uninitialised read, and thinks that
# strings which are joined could overlap.
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  add_compile_options(-Wno-maybe-uninitialized -Wno-restrict)
endif()

# Calls inside a shared library bind directly; its symbols are exported, but not to be replaced.
if(CMAKE_SYSTEM_NAME STREQUAL "Linux")
  add_compile_options(-fno-semantic-interposition -fvisibility-inlines-hidden)
  string(APPEND CMAKE_SHARED_LINKER_FLAGS " -Wl,-Bsymbolic-functions")
  # Clang links the sanitizers into the program alone, so a library's calls to them stay open.
  if(NOT CMAKE_CXX_COMPILER_ID MATCHES "Clang")
    string(APPEND CMAKE_SHARED_LINKER_FLAGS " -Wl,--no-undefined")
  endif()
endif()

if(ZELK_SANITIZE)
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=all -fno-omit-frame-pointer)
  add_compile_definitions(ZELK_SANITIZE _GLIBCXX_ASSERTIONS)
  add_link_options(-fsanitize=address,undefined)
endif()
