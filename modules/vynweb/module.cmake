find_package(Qt5 5.15 REQUIRED COMPONENTS WebEngineWidgets)
target_link_libraries(vynweb PRIVATE Qt5::WebEngineWidgets)
