# The functions of the build: one call declares a library, a program, a test program, a fuzz target or a benchmark. They
# find the sources by pattern, in the folder of the call.

option(KIVO_TESTS "Build the tests" ON)
option(KIVO_BENCH "Build the benchmarks" ON)
set(KIVO_SANITIZE "" CACHE STRING "Sanitizers to build with, as for -fsanitize=")

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_BUILD_RPATH_USE_ORIGIN ON)
# Little debug information keeps builds fast, and is enough for the call stacks of crashes. For a debugger, use the
# preset debug. Only CMake's default flags are replaced, not those that you pass to CMake.
foreach(language C CXX)
  if(CMAKE_${language}_FLAGS_RELWITHDEBINFO STREQUAL "-O2 -g -DNDEBUG")
    set(CMAKE_${language}_FLAGS_RELWITHDEBINFO "-O2 -g1")
  endif()
  if(KIVO_SANITIZE AND CMAKE_${language}_FLAGS_DEBUG STREQUAL "-g")
    set(CMAKE_${language}_FLAGS_DEBUG "-O1 -g1")
  endif()
endforeach()

# Debuggers find source files by their absolute paths. In all other builds, paths are relative to the checkout.
if(CMAKE_BUILD_TYPE STREQUAL "Debug" AND NOT KIVO_SANITIZE)
  set(KIVO_FOR_DEBUGGER ON)
endif()

find_package(Threads REQUIRED)
add_custom_target(tests)

find_program(KIVO_CCACHE ccache)
if(KIVO_CCACHE)
  # Paths relative to the checkout let all worktrees share one cache, which has room for all presets. A precompiled
  # header never has the same bytes twice, so ccache compares the checksum beside it instead.
  set(launcher /usr/bin/env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_MAXSIZE=20G CCACHE_DEPEND=1
    CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_PCH_EXTSUM=1 ${KIVO_CCACHE})
  # ccache cannot read paths with spaces in the compiler's list of headers. If such a checkout shared its results, other
  # checkouts would watch the wrong headers. So it does not share any.
  list(FILTER launcher EXCLUDE REGEX "^CCACHE_BASEDIR=.* ")
  if(KIVO_FOR_DEBUGGER)
    list(FILTER launcher EXCLUDE REGEX "^CCACHE_BASEDIR=")
  endif()
  set(CMAKE_C_COMPILER_LAUNCHER ${launcher})
  set(CMAKE_CXX_COMPILER_LAUNCHER ${launcher})
endif()
find_program(KIVO_MOLD mold)
if(KIVO_MOLD)
  add_link_options(-fuse-ld=mold)
endif()

# Programs are also compiled with -fPIC, so that they can use the precompiled header of the libraries.
add_compile_options(-fPIC -fno-omit-frame-pointer)
if(NOT KIVO_FOR_DEBUGGER)
  add_compile_options(-ffile-prefix-map=${CMAKE_SOURCE_DIR}/=)
endif()
if(KIVO_SANITIZE)
  add_compile_options(-fsanitize=${KIVO_SANITIZE} -fno-sanitize-recover=all)
  add_compile_definitions(_GLIBCXX_ASSERTIONS) # also finds an index after the end of a vector, but within its memory
  add_link_options(-fsanitize=${KIVO_SANITIZE})
endif()

# Environment variables for all tests.
set(KIVO_THREAD_SANITIZER_OPTIONS "TSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/tests/support/races.txt:halt_on_error=1")
# The sanitizer of g++ 12 guesses the bounds of a loaded library's thread-local storage from its address. If the guess
# is wrong, the leak check at the exit reads invalid memory and crashes. Memory that the loader allocates counts as
# reachable anyway.
set(KIVO_LEAK_SANITIZER_OPTIONS
  "LSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/tests/support/leaks.txt:print_suppressions=0:intercept_tls_get_addr=0")

# Our own code must compile without warnings. Generated code sets its own flags.
set(KIVO_WARNINGS -Wall -Wextra -Wpedantic -Wno-missing-field-initializers -Werror)
# g++ 12 reports overlaps and overruns in simple concatenations of std::string, depending on what it inlines.
list(APPEND KIVO_WARNINGS -Wno-array-bounds -Wno-restrict -Wno-stringop-overflow -Wno-stringop-overread)
if(KIVO_SANITIZE)
  # g++ takes the checks that a sanitizer inserts for uses of uninitialized values.
  list(APPEND KIVO_WARNINGS -Wno-maybe-uninitialized)
endif()
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU" AND CMAKE_CXX_COMPILER_VERSION VERSION_GREATER_EQUAL 13)
  # Every later g++ has new warnings, which must not keep anybody from playing. The warnings below have found no real
  # mistakes.
  list(APPEND KIVO_WARNINGS -Wno-error -Wno-dangling-reference -Wno-ignored-attributes -Wno-maybe-uninitialized
       -Wno-overloaded-virtual)
elseif(NOT CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  # CI only uses g++, so the warnings of other compilers are no errors.
  list(APPEND KIVO_WARNINGS -Wno-error -Wno-unknown-warning-option)
endif()

# _kivo_own_files(out patterns...): the matching files in the folder of the call and its subfolders.
function(_kivo_own_files out)
  file(GLOB_RECURSE found RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CONFIGURE_DEPENDS ${ARGN})
  # Leave out subfolders with a CMakeLists.txt, because they have their own targets.
  file(GLOB_RECURSE nested RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CONFIGURE_DEPENDS */CMakeLists.txt)
  foreach(list_file IN LISTS nested)
    get_filename_component(folder ${list_file} DIRECTORY)
    list(FILTER found EXCLUDE REGEX "^${folder}/")
  endforeach()
  set(${out} ${found} PARENT_SCOPE)
endfunction()

function(_kivo_sources out)
  _kivo_own_files(found *.cpp *.c)
  list(FILTER found EXCLUDE REGEX "\\.fuzz\\.cpp$")
  set(${out} ${found} PARENT_SCOPE)
endfunction()

function(_kivo_own_flags target)
  target_include_directories(${target} PUBLIC ${CMAKE_SOURCE_DIR})
  target_compile_options(${target} PRIVATE ${KIVO_WARNINGS})
  set_target_properties(${target} PROPERTIES CXX_VISIBILITY_PRESET hidden C_VISIBILITY_PRESET hidden
    VISIBILITY_INLINES_HIDDEN ON)
endfunction()

# _kivo_precompile(name headers...): compiles these system headers once, for all targets that use `name`.
function(_kivo_precompile name)
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/generated/empty.cpp CONTENT "")
  add_library(${name} OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/generated/empty.cpp)
  _kivo_own_flags(${name})
  list(TRANSFORM ARGN REPLACE ".+" "<\\0>" OUTPUT_VARIABLE headers)
  target_precompile_headers(${name} PRIVATE ${headers})
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/CMakeFiles/${name}.dir/cmake_pch.hxx.gch.sum
    CONTENT "${headers} ${GTest_VERSION}")
endfunction()

set(standard_headers algorithm array atomic bit chrono cmath condition_variable cstdint cstdio cstdlib cstring deque
  functional map memory mutex optional set span string string_view thread unordered_map utility variant vector)
_kivo_precompile(precompiled_standard ${standard_headers})
if(KIVO_TESTS)
  find_package(GTest REQUIRED)
  _kivo_precompile(precompiled_tests ${standard_headers} filesystem fstream future random gmock/gmock.h gtest/gtest.h)
  target_link_libraries(precompiled_tests PRIVATE GTest::gmock)
  # The code of a test runs only once, so optimizing it would take far longer than it saves.
  target_compile_options(precompiled_tests PRIVATE -O0)
endif()

# Presets with CMAKE_UNITY_BUILD compile several files as one, which takes a third of the time. Files whose local names
# would conflict with those of other files in their library are compiled separately. The preset dev compiles all files
# separately.
set(CMAKE_UNITY_BUILD_BATCH_SIZE 12)
file(STRINGS ${CMAKE_SOURCE_DIR}/cmake/alone.txt files_alone REGEX "^[^#]")
list(TRANSFORM files_alone PREPEND ${CMAKE_SOURCE_DIR}/)
file(GLOB_RECURSE files_alone ${files_alone})
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/cmake/alone.txt)

function(_kivo_own_code target)
  _kivo_own_flags(${target})
  target_precompile_headers(${target} REUSE_FROM precompiled_standard)
  set_source_files_properties(${files_alone} TARGET_DIRECTORY ${target} PROPERTIES SKIP_UNITY_BUILD_INCLUSION ON)
endfunction()

if(KIVO_TESTS)
  add_library(fuzz_main OBJECT tests/support/FuzzMain.cpp)
  _kivo_own_code(fuzz_main)
endif()

# kivo_library(name [SHARED] [CHANNEL n] [LINK ...] [PRIVATE_LINK ...])
# CHANNEL: the log channel of all lines that this library writes.
function(kivo_library name)
  cmake_parse_arguments(arg "SHARED" "CHANNEL" "LINK;PRIVATE_LINK" ${ARGN})
  _kivo_sources(sources)
  if(arg_SHARED)
    add_library(${name} SHARED ${sources})
  elseif(sources)
    add_library(${name} STATIC ${sources})
  else()
    add_library(${name} INTERFACE)
    target_include_directories(${name} INTERFACE ${CMAKE_SOURCE_DIR})
    target_link_libraries(${name} INTERFACE ${arg_LINK})
    return()
  endif()
  _kivo_own_code(${name})
  target_link_libraries(${name} PUBLIC ${arg_LINK} PRIVATE ${arg_PRIVATE_LINK} Threads::Threads)
  if(DEFINED arg_CHANNEL)
    target_compile_definitions(${name} PRIVATE KIVO_LOG_CHANNEL=${arg_CHANNEL})
  endif()
endfunction()

# kivo_exports(name pattern): a shared library exports only the symbols that match, not even templates of the standard
# library. It must not need symbols from the program that loads it.
function(kivo_exports name pattern)
  set(script ${CMAKE_CURRENT_BINARY_DIR}/${name}.exports)
  file(CONFIGURE OUTPUT ${script} CONTENT "{ global: ${pattern}; local: *; };\n")
  target_link_options(${name} PRIVATE -Wl,--version-script=${script})
  # Clang expects the program to provide the runtime of a sanitizer.
  if(NOT KIVO_SANITIZE OR CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    target_link_options(${name} PRIVATE -Wl,-z,defs)
  endif()
endfunction()

# kivo_program(name [CHANNEL n] [LINK ...]): builds a program in build/bin.
function(kivo_program name)
  cmake_parse_arguments(arg "" "CHANNEL" "LINK" ${ARGN})
  _kivo_sources(sources)
  add_executable(${name} ${sources})
  _kivo_own_code(${name})
  target_link_libraries(${name} PRIVATE ${arg_LINK} Threads::Threads)
  if(DEFINED arg_CHANNEL)
    target_compile_definitions(${name} PRIVATE KIVO_LOG_CHANNEL=${arg_CHANNEL})
  endif()
endfunction()

# Only ends tests that hang. Under the thread sanitizer, the longest test takes more than three minutes on a busy
# machine.
set(KIVO_TEST_TIMEOUT 900)
# Environment variables for all tests, so that they use the same fonts on each machine.
set(KIVO_TEST_FONTS FONTCONFIG_FILE=${CMAKE_SOURCE_DIR}/tests/support/fonts.conf)
if(KIVO_TESTS)
  add_library(test_main OBJECT tests/support/TestMain.cpp)
  _kivo_own_flags(test_main)
  target_compile_definitions(test_main PRIVATE KIVO_TEST_FONTS="${KIVO_TEST_FONTS}")
endif()

# kivo_test(name [DATA folder] [LINK ...]): builds a GoogleTest program from all *.cpp of the folder, and adds it as one
# CTest case. Each NAME.fuzz.cpp becomes a separate fuzz target (tests/support/Fuzz.h). They find the folder DATA as
# KIVO_TEST_DATA. Only set it if it is needed, because checkouts cannot share cached objects that contain a path.
function(kivo_test name)
  cmake_parse_arguments(arg "" "DATA" "LINK" ${ARGN})
  set(data)
  if(DEFINED arg_DATA)
    get_filename_component(folder ${arg_DATA} ABSOLUTE)
    set(data KIVO_TEST_DATA="${folder}")
  endif()
  _kivo_sources(sources)
  if(sources)
    add_executable(${name} ${sources} $<TARGET_OBJECTS:test_main>)
    _kivo_own_flags(${name})
    target_precompile_headers(${name} REUSE_FROM precompiled_tests)
    target_compile_options(${name} PRIVATE -O0)
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests UNITY_BUILD OFF)
    target_compile_definitions(${name} PRIVATE ${data})
    target_link_libraries(${name} PRIVATE ${arg_LINK} GTest::gmock Threads::Threads)
    add_dependencies(tests ${name})
    add_test(NAME ${name} COMMAND ${name} --gtest_brief=1)
    set_tests_properties(${name} PROPERTIES TIMEOUT ${KIVO_TEST_TIMEOUT} ENVIRONMENT
      "${KIVO_THREAD_SANITIZER_OPTIONS};${KIVO_LEAK_SANITIZER_OPTIONS}")
  endif()
  _kivo_own_files(fuzzers *.fuzz.cpp)
  foreach(source IN LISTS fuzzers)
    get_filename_component(stem ${source} NAME)
    string(REPLACE ".fuzz.cpp" "" stem ${stem})
    set(target fuzz_${stem})
    add_executable(${target} ${source} $<TARGET_OBJECTS:fuzz_main>)
    _kivo_own_code(${target})
    set_target_properties(${target} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
    target_compile_definitions(${target} PRIVATE ${data})
    target_link_libraries(${target} PRIVATE ${arg_LINK} Threads::Threads)
    add_dependencies(tests ${target})
    add_test(NAME ${target} COMMAND ${target})
    set_tests_properties(${target} PROPERTIES TIMEOUT ${KIVO_TEST_TIMEOUT} LABELS fuzz)
    set_property(TEST ${target} APPEND PROPERTY ENVIRONMENT "${KIVO_TEST_FONTS};${KIVO_LEAK_SANITIZER_OPTIONS}")
  endforeach()
endfunction()

# kivo_test_on_direct3d(name filter): runs these tests of a kivo_test again, with a HeadlessDevice that uses Direct3D 9.
function(kivo_test_on_direct3d name filter)
  add_test(NAME ${name}.d3d9 COMMAND ${name} --gtest_brief=1 --gtest_filter=${filter})
  get_test_property(${name} ENVIRONMENT environment)
  set_tests_properties(${name}.d3d9 PROPERTIES TIMEOUT ${KIVO_TEST_TIMEOUT} LABELS d3d9 ENVIRONMENT "${environment};KIVO_TEST_ON_DIRECT3D=1")
endfunction()

# kivo_bench(name [LINK ...]): builds a Google Benchmark program from NAME.cpp in bench/.
function(kivo_bench name)
  cmake_parse_arguments(arg "" "" "LINK" ${ARGN})
  find_package(benchmark REQUIRED)
  add_executable(bench_${name} ${name}.cpp)
  _kivo_own_code(bench_${name})
  set_target_properties(bench_${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bench)
  target_link_libraries(bench_${name} PRIVATE ${arg_LINK} benchmark::benchmark_main Threads::Threads)
endfunction()
