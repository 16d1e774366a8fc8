find_package(Qt5 5.15 REQUIRED COMPONENTS WebChannel WebEngineWidgets)
target_link_libraries(vynweb PRIVATE Qt5::WebChannel Qt5::WebEngineWidgets)
