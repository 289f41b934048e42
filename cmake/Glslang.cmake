# Builds glslang's libraries from the source of Debian 12's package. The targets have the same names as the libraries of
# that package.
include(FetchContent)
find_package(SPIRV-Tools-opt REQUIRED)
set(archive ${CMAKE_BINARY_DIR}/_deps/glslang.tar.gz)
set(checksum 7cb45842ec1d4b6ea775d624c3d2d8ba9450aa416b0482b0cc7e4fdd399c3d75)
if(NOT EXISTS ${archive})
  file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/_deps)
  execute_process(COMMAND ${CMAKE_SOURCE_DIR}/cmake/fetch.sh ${archive} ${checksum} glslang glslang_12.0.0.orig.tar.gz
    https://github.com/KhronosGroup/glslang/archive/refs/tags/12.0.0.tar.gz COMMAND_ERROR_IS_FATAL ANY)
endif()
block()
  set(CMAKE_UNITY_BUILD OFF)
  set(BUILD_EXTERNAL OFF)
  set(ENABLE_CTEST OFF)
  set(ENABLE_GLSLANG_BINARIES OFF)
  set(SKIP_GLSLANG_INSTALL ON)
  string(APPEND CMAKE_CXX_FLAGS " -w")
  FetchContent_Declare(glslang URL ${archive} URL_HASH SHA256=${checksum} SYSTEM)
  FetchContent_MakeAvailable(glslang)
  # It binds references to null. The package is not built with sanitizers either.
  target_compile_options(MachineIndependent PRIVATE -fno-sanitize=undefined)
  add_library(glslang-default-resource-limits STATIC ${glslang_SOURCE_DIR}/StandAlone/ResourceLimits.cpp)
  target_include_directories(glslang-default-resource-limits PRIVATE ${glslang_SOURCE_DIR})
  # The package has the headers in this place, too.
  file(CREATE_LINK ../SPIRV ${glslang_SOURCE_DIR}/glslang/SPIRV SYMBOLIC)
endblock()
