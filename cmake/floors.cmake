# The folders of src/: the engine's make the static library `vidudi`, `plugin` the library that the host loads. New files
# are found by themselves.
find_package(ZLIB REQUIRED)
find_package(PNG REQUIRED)
find_package(JPEG REQUIRED)
find_package(TIFF 4.5 REQUIRED)
find_package(PkgConfig REQUIRED)
pkg_check_modules(DEFLATE REQUIRED IMPORTED_TARGET libdeflate)
pkg_check_modules(OPENJP2 REQUIRED IMPORTED_TARGET libopenjp2)

add_library(vidudi_options INTERFACE)
target_include_directories(vidudi_options INTERFACE ${PROJECT_SOURCE_DIR}/src)
# Warnings are errors in our own builds, for the compilers that we build with. Newer ones have new warnings, and so have
# the projects that take the engine in: these must not keep anybody from building.
set(known_compiler $<OR:$<AND:$<CXX_COMPILER_ID:GNU>,$<VERSION_LESS:$<CXX_COMPILER_VERSION>,13>>,$<AND:$<CXX_COMPILER_ID:Clang>,$<VERSION_LESS:$<CXX_COMPILER_VERSION>,15>>>)
set(own_build $<BOOL:${PROJECT_IS_TOP_LEVEL}>)
# Fused multiplications would round written numbers differently from machine to machine.
target_compile_options(vidudi_options INTERFACE -Wall -Wextra -Wpedantic $<$<AND:${own_build},${known_compiler}>:-Werror>
                                                -Wno-unused-parameter -Wno-missing-field-initializers
                                                -ffp-contract=off
                                                # g++ 12 sees overlaps in std::string that are not there.
                                                $<$<CXX_COMPILER_ID:GNU>:-Wno-restrict>)

set(FLOORS foundation security images fontdriver objects pdffonts document content metafile interactive
           interpreter import conformance writer protection api)

add_library(vidudi STATIC)
foreach(floor IN LISTS FLOORS)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/${floor}/*.cpp)
  target_sources(vidudi PRIVATE ${sources})
endforeach()
target_include_directories(vidudi PUBLIC ${PROJECT_SOURCE_DIR}/src)
target_compile_features(vidudi PUBLIC cxx_std_20)

# The headers that nearly every operation includes take most of the time of a build: they are compiled once. The floors
# below them do without, and so does the sanitizer build, which sees that every file includes what it uses. So does a
# build with ccache, which may bring back what was compiled of an older header.
if(VIDUDI_PRECOMPILE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
  # g++ 12 warns of precompiled system headers as if they were ours, and sees overflows in them that are not there.
  target_compile_options(vidudi PRIVATE "$<$<CXX_COMPILER_ID:GNU>:-Wno-array-bounds;-Wno-stringop-overflow>")
  target_precompile_headers(vidudi PRIVATE <algorithm> <functional> <map> <unordered_map> ${PROJECT_SOURCE_DIR}/src/document/context.h)
  foreach(floor foundation security images fontdriver objects pdffonts)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/${floor}/*.cpp)
    set_source_files_properties(${sources} PROPERTIES SKIP_PRECOMPILE_HEADERS ON)
  endforeach()
endif()
target_link_libraries(vidudi PRIVATE $<BUILD_INTERFACE:vidudi_options> ZLIB::ZLIB PNG::PNG JPEG::JPEG TIFF::TIFF
                                     PkgConfig::DEFLATE PkgConfig::OPENJP2)

# The plug-in. Its objects are a target of their own, so that tests can also link them.
file(GLOB_RECURSE plugin_sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/plugin/*.cpp)
add_library(vaverazuri_objects OBJECT ${plugin_sources})
target_link_libraries(vaverazuri_objects PUBLIC vidudi PRIVATE $<BUILD_INTERFACE:vidudi_options>)
add_library(vaverazuri SHARED)
target_link_libraries(vaverazuri PRIVATE vaverazuri_objects)
# The host looks up one name; nothing else leaves the library.
set(exports ${PROJECT_SOURCE_DIR}/src/plugin/exports.map)
# It stays loaded until the process ends, as what all engines share does (foundation/immortal.h).
target_link_options(vaverazuri PRIVATE -Wl,--version-script=${exports} -Wl,-z,nodelete)
set_target_properties(vaverazuri PROPERTIES LINK_DEPENDS ${exports} LINKER_LANGUAGE CXX)
