find_package(Qt5 5.15 REQUIRED COMPONENTS Multimedia)
target_link_libraries(player PRIVATE Qt5::Multimedia)
