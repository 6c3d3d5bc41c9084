enable_testing()
include(GoogleTest)

add_custom_target(tests)

# tessel_add_tests(<module> [LIBRARIES <library>...])
#
# Makes the program <module>_tests from the sources of the current folder. Each test runs in a
# process of its own. The thread sanitizer's build leaves out every *_test.cpp but those named
# *threads_test.cpp.
function(tessel_add_tests module)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" LIBRARIES)
  file(GLOB sources CONFIGURE_DEPENDS *.cpp)
  set(test_files ${sources})
  list(FILTER test_files INCLUDE REGEX "_test\\.cpp$")
  set(skipped "")
  if(TESSEL_SANITIZE STREQUAL "thread")
    set(skipped ${test_files})
    list(FILTER skipped EXCLUDE REGEX "threads_test\\.cpp$")
    list(REMOVE_ITEM sources ${skipped} "")
  endif()

  set(program ${module}_tests)
  add_executable(${program} ${sources} "${PROJECT_SOURCE_DIR}/tests/support/main.cpp")
  target_link_libraries(${program} PRIVATE
    tessel_test_support tessel_options tessel_test_options GTest::gmock ${arg_LIBRARIES})
  set_target_properties(${program} PROPERTIES
    RUNTIME_OUTPUT_DIRECTORY "${PROJECT_BINARY_DIR}/tests")
  if(NOT skipped STREQUAL test_files)
    add_dependencies(tests ${program})
    gtest_discover_tests(${program} TEST_PREFIX ${module}. NO_PRETTY_VALUES
                         DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60)
  endif()
endfunction()
