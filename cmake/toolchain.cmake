# Compiler, linker and cache settings that every target shares.
set(CMAKE_CXX_STANDARD 17)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
# Programs are compiled like libraries, so that all share one precompiled header.
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_COMPILE_OPTIONS_PIE "-fPIC")
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_CXX_FLAGS_RELEASE "-O2")

option(SANITIZE "Build with the address and undefined-behaviour sanitizers" OFF)
if(SANITIZE)
  set(CMAKE_CXX_FLAGS_DEBUG "-O1 -g1")
  # Qt's own headers cast objects that are being destroyed, so types aren't checked.
  add_compile_options(-fsanitize=address,undefined -fno-sanitize=vptr -fno-omit-frame-pointer -fno-sanitize-recover=undefined)
  add_link_options(-fsanitize=address,undefined)
endif()

# The cache hits across checkouts: paths become relative, and precompiled headers count by content.
find_program(CCACHE ccache)
if(CCACHE)
  get_filename_component(_parent "${CMAKE_SOURCE_DIR}" DIRECTORY)
  set(CMAKE_CXX_COMPILER_LAUNCHER env "CCACHE_BASEDIR=${_parent}" CCACHE_NOHASHDIR=1 CCACHE_INODECACHE=1
      "CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime,locale"
      "${CCACHE}")
endif()

find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

# Built things lie as they are installed: bin, lib and lib/vyn for modules; share/vyn is the resources folder.
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY "${CMAKE_BINARY_DIR}/bin")
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY "${CMAKE_BINARY_DIR}/lib")
set(MODULE_OUTPUT_DIRECTORY "${CMAKE_BINARY_DIR}/lib/vyn")
# Else the build's own paths end with empty ones, which mean the folder where somebody starts the program: a library among his downloads would run.
set(CMAKE_BUILD_WITH_INSTALL_RPATH ON)
set(CMAKE_INSTALL_RPATH "$ORIGIN/../lib")
file(MAKE_DIRECTORY "${CMAKE_BINARY_DIR}/share")
if(NOT EXISTS "${CMAKE_BINARY_DIR}/share/vyn")
  file(CREATE_LINK "${CMAKE_SOURCE_DIR}/resources" "${CMAKE_BINARY_DIR}/share/vyn" SYMBOLIC)
endif()
