# One object library a folder of src/, all of them together the static library `vidudi`. New files are found
# by themselves.
find_package(ZLIB REQUIRED)
find_package(PNG REQUIRED)
find_package(JPEG REQUIRED)
find_package(TIFF REQUIRED)
find_package(PkgConfig REQUIRED)
pkg_check_modules(DEFLATE REQUIRED IMPORTED_TARGET libdeflate)
pkg_check_modules(OPENJP2 REQUIRED IMPORTED_TARGET libopenjp2)

add_library(vidudi_options INTERFACE)
target_include_directories(vidudi_options INTERFACE ${PROJECT_SOURCE_DIR}/src)
# Fused multiplications would round written numbers differently from machine to machine.
target_compile_options(vidudi_options INTERFACE -Wall -Wextra -Wpedantic -Werror -Wno-unused-parameter -Wno-missing-field-initializers
                                                -ffp-contract=off
                                                # g++ 12 sees overlaps in std::string that are not there.
                                                $<$<CXX_COMPILER_ID:GNU>:-Wno-restrict>)

set(FLOORS foundation security images fontdriver objects pdffonts document metafile interpreter import
           interactive content api)

add_library(vidudi STATIC)
foreach(floor IN LISTS FLOORS)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/${floor}/*.cpp)
  target_sources(vidudi PRIVATE ${sources})
endforeach()
target_include_directories(vidudi PUBLIC ${PROJECT_SOURCE_DIR}/src)
target_link_libraries(vidudi PRIVATE $<BUILD_INTERFACE:vidudi_options> ZLIB::ZLIB PNG::PNG JPEG::JPEG TIFF::TIFF
                                     PkgConfig::DEFLATE PkgConfig::OPENJP2)

file(GLOB_RECURSE plugin_sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/plugin/*.cpp)
if(plugin_sources)
  add_library(vaverazuri SHARED ${plugin_sources})
  target_link_libraries(vaverazuri PRIVATE vidudi $<BUILD_INTERFACE:vidudi_options>)
  # The host looks up one name; nothing else may leave the library.
  target_link_options(vaverazuri PRIVATE -Wl,--exclude-libs,ALL)
endif()
