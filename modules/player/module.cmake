find_package(Qt5 5.15 REQUIRED COMPONENTS Multimedia)
pkg_check_modules(GSTREAMER REQUIRED gstreamer-base-1.0)
# Its compiler options don't fit the precompiled header.
target_include_directories(player SYSTEM PRIVATE ${GSTREAMER_INCLUDE_DIRS})
target_link_libraries(player PRIVATE Qt5::Multimedia ${GSTREAMER_LINK_LIBRARIES})
