# Fuzz targets: one libFuzzer program for each tests/fuzz/NAME.cpp, its seeds in tests/fuzz/seeds/NAME/.
file(GLOB targets CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/fuzz/*.cpp)
foreach(source IN LISTS targets)
  get_filename_component(name ${source} NAME_WE)
  add_executable(fuzz_${name} ${source})
  target_link_options(fuzz_${name} PRIVATE -fsanitize=fuzzer)
  target_link_libraries(fuzz_${name} PRIVATE vidudi vidudi_options)
endforeach()
