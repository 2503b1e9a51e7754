# How a folder becomes a library, its tests, its fuzz targets and its benchmarks. Sources are found by
# themselves; the tables in src/, tests/ and benchmarks/ say only who uses whom.

# Each test program with its sources, for ./test NAME.
set(test_programs ${CMAKE_BINARY_DIR}/test-programs.txt)
file(WRITE ${test_programs} "")

function(orvan_target_name folder result)
    string(REPLACE "/" "_" name ${folder})
    string(REPLACE "-" "_" name ${name})
    set(${result} ${name} PARENT_SCOPE)
endfunction()

# The sources below a folder. Its "screens" stand on a higher floor and are a target of their own.
function(orvan_sources folder result)
    set(root ${CMAKE_SOURCE_DIR}/${folder})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${root} ${root}/*.cpp)
    list(FILTER sources EXCLUDE REGEX "^screens/")
    list(TRANSFORM sources PREPEND ${root}/)
    set(${result} ${sources} PARENT_SCOPE)
endfunction()

# Screens include much and have little code each, so they are built in batches ("unity build"). Their file-local
# names must be unique in the target.
function(orvan_batch_screens folder target)
    if(ORVAN_UNITY AND folder MATCHES "^shell$|screens$")
        set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_BATCH_SIZE 8)
    endif()
endfunction()

# orvan_library(folder USES libraries... [WITHOUT_QT]): src/<folder> as the library <folder>, with "_" for "/"
# and "-".
function(orvan_library folder)
    cmake_parse_arguments(ARG "WITHOUT_QT" "" "USES" ${ARGN})
    orvan_target_name(${folder} name)
    orvan_sources(src/${folder} sources)
    if(sources)
        add_library(${name} STATIC EXCLUDE_FROM_ALL ${sources})
        target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/src)
        target_link_libraries(${name} PUBLIC ${ARG_USES})
        orvan_batch_screens(${folder} ${name})
        if(ARG_WITHOUT_QT)
            orvan_use_header_set(${name} sound)
        else()
            orvan_use_header_set(${name} application)
        endif()
    else()
        add_library(${name} INTERFACE)
        target_include_directories(${name} INTERFACE ${CMAKE_SOURCE_DIR}/src)
        target_link_libraries(${name} INTERFACE ${ARG_USES})
    endif()
endfunction()

# orvan_tests(folder USES libraries... [WITHOUT_QT | APPLICATION] [OUTSIDE_INPUT] [THREADS]): tests/<folder>/*.cpp
# as one program. APPLICATION: inside a Qt application, which the network and the desktop want.
# OUTSIDE_INPUT: runs under the address and undefined-behaviour sanitizers too; THREADS: under the thread
# sanitizer. Each Fuzz*.cpp becomes a program of its own, which ./test runs briefly over the samples beside it or
# over tests/audio.
function(orvan_tests folder)
    cmake_parse_arguments(ARG "WITHOUT_QT;APPLICATION;OUTSIDE_INPUT;THREADS" "" "USES" ${ARGN})
    if(ORVAN_SANITIZE MATCHES "address" AND NOT ARG_OUTSIDE_INPUT)
        return()
    elseif(ORVAN_SANITIZE MATCHES "thread" AND NOT ARG_THREADS)
        return()
    endif()
    orvan_target_name(${folder} name)
    orvan_sources(tests/${folder} sources)
    set(fuzzers ${sources})
    list(FILTER sources EXCLUDE REGEX "/Fuzz[^/]*$")
    list(FILTER fuzzers INCLUDE REGEX "/Fuzz[^/]*$")

    set(samples ${CMAKE_SOURCE_DIR}/tests/${folder}/samples)

    if(sources)
        add_executable(${name}_tests ${sources})
        target_compile_definitions(${name}_tests PRIVATE SAMPLES="${samples}")
        target_link_libraries(${name}_tests PRIVATE ${ARG_USES} test_support)
        orvan_batch_screens(${folder} ${name}_tests)
        if(ARG_WITHOUT_QT)
            orvan_use_header_set(${name}_tests sound_test)
        else()
            orvan_use_header_set(${name}_tests application_test)
        endif()
        file(APPEND ${test_programs} "${name}_tests ${sources}\n")
        if(ARG_APPLICATION)
            target_sources(${name}_tests PRIVATE ${CMAKE_SOURCE_DIR}/tests/support/ApplicationMain.cpp)
            target_link_libraries(${name}_tests PRIVATE GTest::gmock)
        else()
            target_link_libraries(${name}_tests PRIVATE GTest::gmock_main)
        endif()
        gtest_discover_tests(${name}_tests TEST_PREFIX ${name}. DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
            PROPERTIES TIMEOUT 300)
    endif()

    if(ORVAN_SANITIZE MATCHES "thread")
        return()
    endif()
    foreach(source ${fuzzers})
        get_filename_component(samples ${source} DIRECTORY)
        string(APPEND samples /samples)
        if(NOT EXISTS ${samples})
            set(samples ${CMAKE_SOURCE_DIR}/tests/audio)
        endif()
        get_filename_component(fuzzer ${source} NAME_WE)
        set(fuzzer ${name}_${fuzzer})
        add_executable(${fuzzer} ${source})
        target_link_libraries(${fuzzer} PRIVATE ${ARG_USES} test_support)
        file(APPEND ${test_programs} "${fuzzer} ${source}\n")
        if(ORVAN_FUZZ)
            target_link_options(${fuzzer} PRIVATE -fsanitize=fuzzer)
        else()
            target_sources(${fuzzer} PRIVATE ${CMAKE_SOURCE_DIR}/tests/support/FuzzMain.cpp)
            add_test(NAME ${fuzzer} COMMAND ${fuzzer} ${samples})
            set_tests_properties(${fuzzer} PROPERTIES TIMEOUT 300)
        endif()
    endforeach()
endfunction()

# orvan_benchmarks(folder USES libraries...): benchmarks/<folder>/*.cpp as one program, run by hand.
function(orvan_benchmarks folder)
    cmake_parse_arguments(ARG "" "" "USES" ${ARGN})
    orvan_target_name(${folder} name)
    orvan_sources(benchmarks/${folder} sources)
    if(sources)
        add_executable(${name}_benchmarks ${sources})
        target_link_libraries(${name}_benchmarks PRIVATE ${ARG_USES} test_support benchmark::benchmark_main)
    endif()
endfunction()
