# Compiler settings, as two interface targets:
#   tessel_tool_options  for build-time programs that do not load the library: never instrumented
#   tessel_options       for the library and all that loads it: adds the preset's sanitizers

# At other levels of optimisation, or with another compiler, some warnings tell of faults that are none.
option(TESSEL_DEVELOPER "Make warnings errors, and compile through ccache; set by the presets" OFF)
set(TESSEL_SANITIZE "" CACHE STRING "Value of -fsanitize=, or empty")

set(CMAKE_C_STANDARD 99)
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

find_program(CCACHE ccache)
if(CCACHE AND TESSEL_DEVELOPER)
  set(CMAKE_CXX_COMPILER_LAUNCHER
      env "CCACHE_BASEDIR=${PROJECT_SOURCE_DIR}" CCACHE_NOHASHDIR=1 "${CCACHE}")
endif()

# A build type or an -O among the builder's own flags decides; without either, the code is optimised.
if(CMAKE_BUILD_TYPE OR CMAKE_CONFIGURATION_TYPES OR CMAKE_CXX_FLAGS MATCHES "(^| )-O")
  set(optimisation "")
else()
  set(optimisation -O2)
endif()

add_library(tessel_tool_options INTERFACE)
target_include_directories(tessel_tool_options INTERFACE
  "${PROJECT_SOURCE_DIR}/include" "${PROJECT_SOURCE_DIR}/src")
# Records are initialised by naming only the fields that matter. Floating-point results must not
# depend on whether the compiler may fuse operations. Callers' buffers and file images are viewed
# under more than one type.
target_compile_options(tessel_tool_options INTERFACE
  ${optimisation} $<$<BOOL:${TESSEL_DEVELOPER}>:-Wall;-Wextra;-Werror>
  -Wno-missing-field-initializers -ffp-contract=off -fno-strict-aliasing)

add_library(tessel_options INTERFACE)
target_link_libraries(tessel_options INTERFACE tessel_tool_options)
if(TESSEL_SANITIZE)
  target_compile_options(tessel_options INTERFACE
    -O1 -g1 -fno-omit-frame-pointer -fsanitize=${TESSEL_SANITIZE} -fno-sanitize-recover=all
    -fno-sanitize=vptr)
  target_link_options(tessel_options INTERFACE -fsanitize=${TESSEL_SANITIZE})
  # Instrumentation misleads GCC's flow warnings; the release build keeps them.
  target_compile_options(tessel_options INTERFACE "$<$<CXX_COMPILER_ID:GNU>:-Wno-maybe-uninitialized\
;-Wno-array-bounds;-Wno-stringop-overflow;-Wno-stringop-overread;-Wno-format-truncation>")
elseif(NOT CMAKE_BUILD_TYPE AND NOT CMAKE_CONFIGURATION_TYPES)
  target_compile_definitions(tessel_options INTERFACE NDEBUG)
endif()
