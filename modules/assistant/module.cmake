# An add-on like any other, and the example for them.
set_target_properties(assistant PROPERTIES OUTPUT_NAME zvyncopilot
    LIBRARY_OUTPUT_DIRECTORY "${MODULE_OUTPUT_DIRECTORY}/addons/zvyncopilot" INSTALL_RPATH "$ORIGIN/../../..")
