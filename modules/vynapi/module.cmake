# The tables of the automation interfaces are made from their descriptions.
set(tables "${CMAKE_BINARY_DIR}/generated/tables")
execute_process(COMMAND ${Python3_EXECUTABLE} "${CMAKE_SOURCE_DIR}/tools/apitables.py" "${CMAKE_SOURCE_DIR}" "${tables}"
    RESULT_VARIABLE failed)
if(failed)
  message(FATAL_ERROR "The tables of the automation interfaces can't be made.")
endif()
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS "${CMAKE_SOURCE_DIR}/tools/apitables.py")
file(GLOB table_sources "${tables}/*.cpp")
target_sources(vynapi PRIVATE ${table_sources})
# The key that stops a macro is asked from the display.
target_link_libraries(vynapi PRIVATE X11)
