# Defines Python27::Python, the interpreter that runs the scripts of games. Set KIVO_PYTHON27 to its prefix to choose
# one.
if(NOT PYTHON27_PREFIX)
  if(DEFINED ENV{KIVO_PYTHON27})
    set(prefix $ENV{KIVO_PYTHON27})
  else()
    execute_process(COMMAND ${CMAKE_SOURCE_DIR}/cmake/python27.sh OUTPUT_VARIABLE prefix OUTPUT_STRIP_TRAILING_WHITESPACE
      COMMAND_ERROR_IS_FATAL ANY)
  endif()
  set(PYTHON27_PREFIX ${prefix} CACHE PATH "Prefix of a Python 2.7 with its shared library")
endif()
find_library(PYTHON27_LIBRARY NAMES python2.7 PATHS ${PYTHON27_PREFIX}/lib NO_DEFAULT_PATH REQUIRED)
if(NOT TARGET Python27::Python)
  add_library(Python27::Python SHARED IMPORTED)
  set_target_properties(Python27::Python PROPERTIES
    IMPORTED_LOCATION ${PYTHON27_LIBRARY}
    INTERFACE_INCLUDE_DIRECTORIES ${PYTHON27_PREFIX}/include/python2.7)
endif()
set(Python27_FOUND TRUE)

# kivo_script_library(target folder): building the target also links the interpreter's standard library into the game in
# this folder. Scripts import it from script/lib.
function(kivo_script_library target folder)
  add_custom_command(TARGET ${target} POST_BUILD
    COMMAND ${CMAKE_COMMAND} -E make_directory ${folder}/script
    COMMAND ${CMAKE_COMMAND} -E create_symlink ${PYTHON27_PREFIX}/lib/python2.7 ${folder}/script/lib VERBATIM)
endfunction()
