# A room is a folder below src/ that is compiled as one object library. Objects, not archives, so that the
# registrars of types that nobody calls by name are linked too.

add_library(vorelle_flags INTERFACE)
target_include_directories(vorelle_flags INTERFACE ${CMAKE_SOURCE_DIR}/src)
if(VORELLE_SANITIZE)
  # Instrumented code draws false warnings; the release build has given the true ones.
  target_compile_options(vorelle_flags INTERFACE -w -fsanitize=address,undefined -fno-omit-frame-pointer -fno-sanitize-recover=undefined)
  target_link_options(vorelle_flags INTERFACE -fsanitize=address,undefined)
else()
  target_compile_options(vorelle_flags INTERFACE -Wall -Wextra -Wno-unused-parameter)
  # Newer compilers than Debian 12's warn of more: with them, a warning does not end the build.
  if("${CMAKE_CXX_COMPILER_ID} ${CMAKE_CXX_COMPILER_VERSION}" MATCHES "^(GNU 12|Clang 14)\\.")
    set(CMAKE_COMPILE_WARNING_AS_ERROR ON)
  endif()
  if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    # g++ 12 gives these for sound code once it has inlined it (casts, std::string, std::optional). The sanitizers find
    # the true cases.
    target_compile_options(vorelle_flags INTERFACE -Wno-array-bounds -Wno-maybe-uninitialized -Wno-restrict
      -Wno-stringop-overflow -Wno-stringop-overread)
    # It takes every file of a unit for a header.
    target_compile_options(vorelle_flags INTERFACE -Wno-subobject-linkage)
  endif()
endif()
if(CMAKE_CXX_COMPILER_ID STREQUAL "Clang")
  # A precompiled header that holds no times of files can come from the cache.
  target_compile_options(vorelle_flags INTERFACE "SHELL:-Xclang -fno-pch-timestamp")
  if(VORELLE_SANITIZE)
    # clang 14 cannot compile coroutines with this check.
    target_compile_options(vorelle_flags INTERFACE -fno-sanitize=function)
  endif()
endif()
find_program(MOLD mold)
if(MOLD AND NOT VORELLE_FUZZ)
  target_link_options(vorelle_flags INTERFACE -fuse-ld=mold)
endif()
find_program(CCACHE ccache)
if(CCACHE)
  # Clones share what one of them has compiled, also behind a precompiled header.
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
      CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
endif()

find_package(PkgConfig REQUIRED)

# vorelle_headers(NAME LEVEL HEADER...): precompiled headers, for all targets that are compiled at this level.
function(vorelle_headers name level)
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/units/${name}.cpp CONTENT "")
  add_library(${name} OBJECT ${CMAKE_BINARY_DIR}/units/${name}.cpp)
  target_link_libraries(${name} PRIVATE vorelle_flags)
  target_compile_options(${name} PRIVATE ${level} -pthread)
  target_precompile_headers(${name} PRIVATE ${ARGN})
endfunction()
function(vorelle_behind target headers)
  get_target_property(options ${headers} COMPILE_OPTIONS)
  target_compile_options(${target} PRIVATE ${options})
  target_precompile_headers(${target} REUSE_FROM ${headers})
endfunction()

# The rooms of the app mostly wait: there the time of the build counts for more.
vorelle_headers(engine_headers "" <Precompiled.h>)
vorelle_headers(app_headers "${VORELLE_APP_LEVEL}" <app/Precompiled.h>)

# Most of a file's time goes to the templates of its headers. So the files of a room are compiled together, neighbour
# with neighbour, in units that are small enough to be compiled again in a few seconds. What a file keeps to itself must
# therefore have a name that no other file of its room uses. Replaces the files in `list`, which lie below `top`, by
# their units, each named after its first file.
function(vorelle_join list top)
  set(units)
  foreach(source IN LISTS ${list})
    file(RELATIVE_PATH path ${top} ${source})
    cmake_path(GET path PARENT_PATH folder)
    file(SIZE ${source} size)
    math(EXPR bytes "0${bytes} + ${size}")
    # A unit rather ends with its folder, so that a new file changes few of the others.
    if(NOT units OR bytes GREATER 27000 OR (bytes GREATER 18000 AND NOT folder STREQUAL before))
      string(REGEX REPLACE "\\.cpp$" "" unit ${path})
      string(REPLACE "/" "-" unit ${unit})
      list(APPEND units ${unit})
      set(bytes ${size})
    endif()
    set(before ${folder})
    list(APPEND files_${unit} "#include \"${path}\"\n")
  endforeach()
  set(made)
  cmake_path(GET top FILENAME place)
  foreach(unit IN LISTS units)
    list(JOIN files_${unit} "" text)
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/units/${place}-${unit}.cpp CONTENT "${text}")
    list(APPEND made ${CMAKE_BINARY_DIR}/units/${place}-${unit}.cpp)
  endforeach()
  set(${list} ${made} PARENT_SCOPE)
endfunction()

# vorelle_room(NAME FOLDER [BEHIND headers] [EXCLUDE regex] [NEEDS room...] [LIBRARIES target...])
# NEEDS names every room whose objects an executable must link besides this one. A room BEHIND precompiled headers is
# compiled in units.
function(vorelle_room name folder)
  cmake_parse_arguments(ARG "" "BEHIND;EXCLUDE" "NEEDS;LIBRARIES" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/${folder}/*.cpp)
  if(ARG_EXCLUDE)
    list(FILTER sources EXCLUDE REGEX "${ARG_EXCLUDE}")
  endif()
  if(ARG_BEHIND AND NOT VORELLE_ALONE)
    vorelle_join(sources ${CMAKE_SOURCE_DIR}/src)
  endif()
  add_library(room_${name} OBJECT ${sources})
  if(ARG_BEHIND)
    vorelle_behind(room_${name} ${ARG_BEHIND})
  endif()
  target_link_libraries(room_${name} PUBLIC vorelle_flags ${ARG_LIBRARIES})
  set_property(TARGET room_${name} PROPERTY VORELLE_NEEDS ${ARG_NEEDS})
  set_property(GLOBAL APPEND PROPERTY VORELLE_ROOMS ${name})
endfunction()

# Links the objects of the named rooms, and of all rooms that these need, into an executable.
function(vorelle_link target)
  if(VORELLE_SANITIZE)
    target_sources(${target} PRIVATE ${CMAKE_SOURCE_DIR}/tools/Sanitizer.cpp)
  endif()
  set(open ${ARGN})
  set(done)
  while(open)
    list(POP_FRONT open room)
    if(NOT room IN_LIST done)
      list(APPEND done ${room})
      get_property(needs TARGET room_${room} PROPERTY VORELLE_NEEDS)
      list(APPEND open ${needs})
      target_link_libraries(${target} PRIVATE room_${room})
      if(room STREQUAL "engine")
        add_dependencies(${target} assets)
      endif()
    endif()
  endwhile()
endfunction()

# vorelle_test(NAME ROOM...): one GoogleTest program from tests/NAME/*.cpp; ctest runs each of its suites by itself.
function(vorelle_test name)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${name}/*.cpp)
  if(NOT sources)
    return()
  endif()
  add_executable(test_${name} ${sources})
  vorelle_link(test_${name} ${ARGN})
  vorelle_behind(test_${name} test_headers)
  target_include_directories(test_${name} PRIVATE ${CMAKE_SOURCE_DIR}/tests)
  target_compile_definitions(test_${name} PRIVATE SOURCE_DIR="${CMAKE_SOURCE_DIR}" BINARY_DIR="${CMAKE_BINARY_DIR}")
  target_link_libraries(test_${name} PRIVATE GTest::gmock GTest::gtest GTest::gtest_main)
  configure_file(${CMAKE_SOURCE_DIR}/cmake/Suites.cmake.in ${CMAKE_CURRENT_BINARY_DIR}/${name}.cmake @ONLY)
  set_property(DIRECTORY APPEND PROPERTY TEST_INCLUDE_FILES ${CMAKE_CURRENT_BINARY_DIR}/${name}.cmake)
endfunction()
