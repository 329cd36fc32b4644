# Tests: one program for each folder of tests/. A file named *_test.cpp is found by itself; the other files of
# the folder are its helpers, those of tests/support serve all folders.
find_package(GTest REQUIRED)
find_package(PkgConfig REQUIRED)
include(GoogleTest)

# The stand-in host, which tests and examples load the plug-in with.
pkg_check_modules(FFI REQUIRED IMPORTED_TARGET libffi)
file(GLOB host_sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/host/*.cpp)
add_library(script_host STATIC ${host_sources})
target_include_directories(script_host PUBLIC ${PROJECT_SOURCE_DIR}/src)
target_link_libraries(script_host PUBLIC PkgConfig::FFI ${CMAKE_DL_LIBS} PRIVATE vidudi_options)

file(GLOB_RECURSE support CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/support/*.cpp)
add_library(test_support OBJECT ${support})
target_include_directories(test_support PUBLIC ${PROJECT_SOURCE_DIR}/tests)
target_link_libraries(test_support PUBLIC vidudi vidudi_options GTest::gtest_main)
# Much of the optimizer's time would go into the macros of the tests.
target_compile_options(test_support PUBLIC $<$<CONFIG:Release>:-O1>)
file(GLOB folders LIST_DIRECTORIES true CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/*)
foreach(folder IN LISTS folders)
  get_filename_component(name ${folder} NAME)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp)
  if(NOT sources OR name STREQUAL "support" OR name STREQUAL "fuzz")
    continue()
  endif()
  add_executable(test_${name} ${sources})
  target_compile_definitions(test_${name} PRIVATE TEST_DATA="${folder}/data")
  target_link_libraries(test_${name} PRIVATE test_support)
  gtest_discover_tests(test_${name} NO_PRETTY_VALUES PROPERTIES TIMEOUT 900 DISCOVERY_TIMEOUT 60)
endforeach()

# Documents may still be written while a program ends: what all engines share is never destroyed (foundation/immortal.h).
# The sanitizers add destructors of their own.
if(CMAKE_BUILD_TYPE STREQUAL Release)
  add_test(NAME NothingSharedIsDestroyed
           COMMAND sh -c "! nm -A $<TARGET_FILE:vidudi> | grep -E '__cxa_(thread_)?atexit'")
endif()

# These tests decide which allocations and writes succeed.
target_link_options(test_failure PRIVATE -Wl,--wrap=malloc,--wrap=calloc,--wrap=realloc,--wrap=fwrite)
target_compile_definitions(test_failure PRIVATE TESTS="${PROJECT_SOURCE_DIR}/tests")

# Each file of bench/ is a program of its own.
file(GLOB benches CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/bench/*.cpp)
foreach(source IN LISTS benches)
  get_filename_component(name ${source} NAME_WE)
  add_executable(bench_${name} ${source})
  target_link_libraries(bench_${name} PRIVATE vidudi vidudi_options PkgConfig::DEFLATE)
  set_target_properties(bench_${name} PROPERTIES OUTPUT_NAME ${name} RUNTIME_OUTPUT_DIRECTORY bench)
endforeach()
target_link_libraries(bench_calls PRIVATE vaverazuri_objects script_host)

# The plug-in's tests load the library, and link its objects as well.
if(TARGET test_plugin)
  target_link_libraries(test_plugin PRIVATE vaverazuri_objects script_host)
  target_compile_definitions(test_plugin PRIVATE PLUGIN_LIBRARY="$<TARGET_FILE:vaverazuri>")
  add_dependencies(test_plugin vaverazuri)
endif()

# Each file of examples/ is a program that calls the flat functions, or loads the plug-in.
file(GLOB examples CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/examples/*.cpp)
foreach(source IN LISTS examples)
  get_filename_component(name ${source} NAME_WE)
  add_executable(${name} ${source})
  target_link_libraries(${name} PRIVATE vidudi script_host vidudi_options)
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY examples)
endforeach()
file(GLOB chapters CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/examples/tour/*.cpp)
target_sources(tour PRIVATE ${chapters})
add_dependencies(tour vaverazuri)
