# Every folder of code is one library. Its headers are included by folder name ("json/Record.h") and only from libraries
# that link it, themselves or through another, because each library offers its own folder and nothing else on the include path.
#
# trevalon_library(NAME [LINKS library...] [PACKAGES target...] [TEST_LINKS library...])
#   builds lib NAME from every .cpp of the current folder, and, where tests/NAME/ has .cpp files, its test program, which
#   links the TEST_LINKS too.
#   A library links only libraries that were declared before it: a dependency against the order does not configure.
function(trevalon_library name)
    cmake_parse_arguments(LIBRARY "" "" "LINKS;PACKAGES;TEST_LINKS" ${ARGN})

    set(include_folder ${CMAKE_BINARY_DIR}/include/${name})
    file(MAKE_DIRECTORY ${include_folder})
    file(CREATE_LINK ${CMAKE_CURRENT_SOURCE_DIR} ${include_folder}/${name} SYMBOLIC)

    foreach(dependency IN LISTS LIBRARY_LINKS)
        if(NOT TARGET ${dependency})
            message(FATAL_ERROR "${name} may not use ${dependency}: it stands below ${name} in the order of the folders.")
        endif()
    endforeach()

    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${include_folder})
    target_link_libraries(${name} PUBLIC ${LIBRARY_LINKS} ${LIBRARY_PACKAGES})

    if(NOT TREVALON_TESTS)
        return()
    endif()
    file(GLOB_RECURSE tests CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/${name}/*.cpp)
    if(tests)
        add_executable(test-${name} ${tests})
        target_link_libraries(test-${name} PRIVATE ${name} ${LIBRARY_TEST_LINKS} GTest::gmock GTest::gtest_main)
        target_include_directories(test-${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests)
        # Tests run in the build folder and name files from there, so that every checkout compiles the same text.
        file(RELATIVE_PATH data_folder ${CMAKE_BINARY_DIR} ${PROJECT_SOURCE_DIR}/tests/${name})
        target_compile_definitions(test-${name} PRIVATE TEST_DATA="${data_folder}")
        # The computer stands in a time zone of its own, which no result may depend on.
        gtest_discover_tests(test-${name} DISCOVERY_MODE PRE_TEST WORKING_DIRECTORY ${CMAKE_BINARY_DIR}
            PROPERTIES TIMEOUT 300 ENVIRONMENT TZ=Pacific/Chatham)
    endif()
endfunction()
