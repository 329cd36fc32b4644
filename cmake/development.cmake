# Tests: one program for each folder of tests/. A file named *_test.cpp is found by itself; the other files of
# the folder are its helpers, those of tests/support serve all folders.
find_package(GTest REQUIRED)
find_package(PkgConfig REQUIRED)
include(GoogleTest)

file(GLOB_RECURSE support CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/support/*.cpp)
file(GLOB folders LIST_DIRECTORIES true CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/*)
foreach(folder IN LISTS folders)
  get_filename_component(name ${folder} NAME)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp)
  if(NOT sources OR name STREQUAL "support" OR name STREQUAL "fuzz")
    continue()
  endif()
  add_executable(test_${name} ${sources} ${support})
  target_include_directories(test_${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests)
  target_compile_definitions(test_${name} PRIVATE TEST_DATA="${folder}/data")
  target_link_libraries(test_${name} PRIVATE vidudi vidudi_options GTest::gtest_main)
  gtest_discover_tests(test_${name} PROPERTIES TIMEOUT 300 DISCOVERY_TIMEOUT 60)
endforeach()

# Each file of examples/ and bench/ is a program of its own.
file(GLOB benches CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/bench/*.cpp)
foreach(source IN LISTS benches)
  get_filename_component(name ${source} NAME_WE)
  add_executable(bench_${name} ${source})
  target_link_libraries(bench_${name} PRIVATE vidudi vidudi_options PkgConfig::DEFLATE)
  set_target_properties(bench_${name} PROPERTIES OUTPUT_NAME ${name} RUNTIME_OUTPUT_DIRECTORY bench)
endforeach()
