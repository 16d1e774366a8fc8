# Files are locked in the same way as they are opened.
target_sources(pptwriter PRIVATE "${CMAKE_CURRENT_SOURCE_DIR}/pptreader/lock.cpp" "${CMAKE_CURRENT_SOURCE_DIR}/pptreader/records.cpp")
