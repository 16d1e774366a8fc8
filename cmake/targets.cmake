# What our targets have in common: warnings, precompiled headers, sources found by folder.

add_library(own_code INTERFACE)
target_compile_options(own_code INTERFACE -Wall -Wextra -Werror -Wno-unused-parameter -Wno-overloaded-virtual
    # GCC 12 sees false positives of these two in optimised standard containers.
    -Wno-maybe-uninitialized -Wno-array-bounds -Wno-stringop-overflow -Wno-restrict)
target_compile_definitions(own_code INTERFACE QT_NO_KEYWORDS QT_NO_CAST_FROM_BYTEARRAY QT_DEPRECATED_WARNINGS_SINCE=0x050f00)
target_include_directories(own_code INTERFACE "${CMAKE_SOURCE_DIR}" "${CMAKE_BINARY_DIR}/generated")
target_link_libraries(own_code INTERFACE Qt5::Core Qt5::Gui Qt5::Widgets Qt5::Network Qt5::Svg Qt5::PrintSupport Qt5::Concurrent Qt5::Xml)

# One precompiled header for everything: it only saves time, each file still includes what it uses.
add_library(precompiled OBJECT "${CMAKE_SOURCE_DIR}/cmake/precompiled.cpp")
target_link_libraries(precompiled PRIVATE own_code)
target_precompile_headers(precompiled PRIVATE "${CMAKE_SOURCE_DIR}/cmake/precompiled.h")

# The generated rules don't notice that a file was added; configuring again does.
function(rescan_for_moc target)
  file(REMOVE "${CMAKE_CURRENT_BINARY_DIR}/${target}_autogen/timestamp")
endfunction()

# own_sources(TARGET FOLDER...): adds the sources of the folders to TARGET, without tests.
function(own_sources target)
  foreach(folder IN LISTS ARGN)
    file(GLOB_RECURSE found CONFIGURE_DEPENDS "${folder}/*.cpp" "${folder}/*.h" "${folder}/*.ui")
    list(FILTER found EXCLUDE REGEX "_test\\.cpp$")
    target_sources(${target} PRIVATE ${found})
  endforeach()
  target_link_libraries(${target} PRIVATE own_code)
  target_precompile_headers(${target} REUSE_FROM precompiled)
  set_target_properties(${target} PROPERTIES AUTOMOC ON AUTOUIC ON)
  rescan_for_moc(${target})
endfunction()

# Seconds that long tests may take. The sanitizers make everything slow.
set(TEST_PATIENCE 900)
if(SANITIZE)
  set(TEST_PATIENCE 7200)
endif()

# own_tests(TARGET FOLDER...): one test program of all *_test.cpp below the folders, run as several tests beside each other.
function(own_tests target)
  set(tests)
  foreach(folder IN LISTS ARGN)
    file(GLOB_RECURSE found CONFIGURE_DEPENDS "${folder}/*_test.cpp")
    list(APPEND tests ${found})
  endforeach()
  add_executable(${target} "${CMAKE_SOURCE_DIR}/tools/test_main.cpp" ${tests})
  target_link_libraries(${target} PRIVATE own_code GTest::gmock GTest::gtest)
  target_include_directories(${target} SYSTEM PRIVATE ${Qt5Gui_PRIVATE_INCLUDE_DIRS}) # displays, touch screens and readers that come and go
  target_precompile_headers(${target} REUSE_FROM precompiled)
  set_target_properties(${target} PROPERTIES AUTOMOC ON)
  rescan_for_moc(${target})
  foreach(share RANGE 3)
    add_test(NAME ${target}_${share} COMMAND ${target})
    set_tests_properties(${target}_${share} PROPERTIES TIMEOUT ${TEST_PATIENCE}
        ENVIRONMENT "GTEST_TOTAL_SHARDS=4;GTEST_SHARD_INDEX=${share};QT_QPA_PLATFORM=offscreen")
  endforeach()
endfunction()
