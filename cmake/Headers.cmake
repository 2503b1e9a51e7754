# The precompiled headers, each set compiled once and shared. A set also fixes how hard the compiler optimises
# for its users: what computes sound gets all of it, tests that mostly wait for Qt get none.

set(standard_headers algorithm array atomic bit chrono cmath condition_variable cstdint cstring deque functional
    map memory mutex numbers numeric optional set span string string_view thread utility variant vector any)
set(qt_headers QByteArray QColor QCoreApplication QDateTime QDebug QDir QFile QFileInfo QFont QHash QImage
    QJsonArray QJsonDocument QJsonObject QList QMap QPainter QPainterPath QRectF QRegularExpression QSet QString
    QStringList QTransform QUrl QVariant)
set(test_headers gmock/gmock.h gtest/gtest.h)

# orvan_header_set(name RELEASE level SANITIZED level HEADERS headers...)
function(orvan_header_set name)
    cmake_parse_arguments(ARG "" "RELEASE;SANITIZED" "HEADERS" ${ARGN})
    set(target ${name}_headers)
    file(CONFIGURE OUTPUT ${target}.cpp CONTENT "")
    add_library(${target} OBJECT EXCLUDE_FROM_ALL ${CMAKE_CURRENT_BINARY_DIR}/${target}.cpp)
    set(options -fPIC -pthread)
    if(ORVAN_SANITIZE)
        list(APPEND options ${ARG_SANITIZED})
    elseif(CMAKE_BUILD_TYPE STREQUAL Release)
        list(APPEND options ${ARG_RELEASE})
    endif()
    target_compile_options(${target} PRIVATE ${options})
    if(gtest/gtest.h IN_LIST ARG_HEADERS)
        target_link_libraries(${target} PRIVATE GTest::gmock)
    endif()
    if(QString IN_LIST ARG_HEADERS)
        target_link_libraries(${target} PRIVATE Qt6::Core)
        target_include_directories(${target} SYSTEM PRIVATE
            $<TARGET_PROPERTY:Qt6::Gui,INTERFACE_INCLUDE_DIRECTORIES>)
    endif()
    list(TRANSFORM ARG_HEADERS REPLACE "^([^/].*)$" "<\\1>")
    target_precompile_headers(${target} PRIVATE ${ARG_HEADERS})
endfunction()

function(orvan_use_header_set target name)
    get_target_property(options ${name}_headers COMPILE_OPTIONS)
    target_compile_options(${target} PRIVATE ${options})
    # Other compilers do without: a build with clang also shows whether each file includes what it needs.
    if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
        target_precompile_headers(${target} REUSE_FROM ${name}_headers)
    endif()
endfunction()

orvan_header_set(sound RELEASE -O3 SANITIZED -O1 HEADERS ${standard_headers})
orvan_header_set(application RELEASE -O2 SANITIZED -O0 HEADERS ${standard_headers} ${qt_headers})
if(ORVAN_TESTS)
    orvan_header_set(sound_test RELEASE -O2 SANITIZED -O1 HEADERS ${standard_headers} ${test_headers})
    orvan_header_set(application_test RELEASE -O0 SANITIZED -O0
        HEADERS ${standard_headers} ${qt_headers} ${test_headers} "${CMAKE_SOURCE_DIR}/tests/support/Printers.h")
endif()
