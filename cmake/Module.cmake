# quvero_library(NAME [USES modules] [LINKS targets] [PCH std|core|qt|vtk|all]
#                [TESTS_USE modules or targets] [BENCH_USE modules or targets])
#   A shared library of all sources below this folder, except those in tests/, bench/ and in
#   folders with a CMakeLists.txt of their own. tests/*.cpp become the test program NAME_tests,
#   bench/*.cpp the benchmark program NAME_bench. Tests that use `kit` get a display.
# quvero_program(NAME ...) is the same for an executable.
# Includes are written from the root of the repository.

set(CMAKE_AUTOMOC ON)
set(CMAKE_AUTORCC ON)
set(CMAKE_AUTOGEN_VERBOSE OFF)

# One precompiled header for each kind of layer, shared by its targets.
function(quvero_pch kind)
  add_library(pch_${kind} OBJECT ${PROJECT_SOURCE_DIR}/cmake/pch/pch.cpp)
  set_target_properties(pch_${kind} PROPERTIES AUTOMOC OFF AUTORCC OFF)
  target_link_libraries(pch_${kind} PRIVATE Threads::Threads ${ARGN})
  target_precompile_headers(pch_${kind} PRIVATE ${PROJECT_SOURCE_DIR}/cmake/pch/${kind}.h)
endfunction()
quvero_pch(std)
quvero_pch(core Qt5::Core)
quvero_pch(qt Qt5::Widgets)
quvero_pch(vtk VTK::CommonDataModel)
quvero_pch(all Qt5::Widgets VTK::CommonDataModel)

# Sources below the current folder that belong to this target.
function(quvero_sources out)
  set(here ${CMAKE_CURRENT_SOURCE_DIR})
  file(GLOB_RECURSE found CONFIGURE_DEPENDS ${here}/*.cpp ${here}/*.h ${here}/*.qrc)
  file(GLOB_RECURSE rooms CONFIGURE_DEPENDS ${here}/*/CMakeLists.txt)
  foreach(room IN LISTS rooms)
    get_filename_component(folder ${room} DIRECTORY)
    list(FILTER found EXCLUDE REGEX "^${folder}/")
  endforeach()
  list(FILTER found EXCLUDE REGEX "^${here}/(.*/)?(tests|bench)/")
  set(${out} ${found} PARENT_SCOPE)
endfunction()

function(quvero_setup name pch)
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR})
  set_target_properties(${name} PROPERTIES DEFINE_SYMBOL "")
  # In an old build folder moc overlooks new headers, unless its time stamp is gone.
  get_target_property(sources ${name} SOURCES)
  set(known "")
  set(list ${CMAKE_CURRENT_BINARY_DIR}/${name}_sources.txt)
  if(EXISTS ${list})
    file(READ ${list} known)
  endif()
  if(NOT known STREQUAL sources)
    file(WRITE ${list} "${sources}")
    file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${name}_autogen/timestamp)
  endif()
  if(pch)
    target_precompile_headers(${name} REUSE_FROM pch_${pch})
    # The compiler takes the header only where the same libraries' macros are defined.
    get_target_property(libraries pch_${pch} LINK_LIBRARIES)
    target_link_libraries(${name} PRIVATE ${libraries})
  endif()
endfunction()

# Those that take longest are begun early, so that none is left alone at the end.
set(QUVERO_LONG_TESTS cad_waxup_workflows cad_shell_workflows cad_hybrid_workflows cad_provisional_workflows
    cad_splint_workflows cad_crown_workflows cad_edit_page cad_voxel_tools library_scanbodies library_guides)

function(quvero_companions name pch tests_use bench_use)
  file(GLOB tests CONFIGURE_DEPENDS tests/*.cpp tests/*.h)
  if(tests)
    add_executable(${name}_tests ${tests})
    quvero_setup(${name}_tests "${pch}")
    target_link_libraries(${name}_tests PRIVATE ${name} ${tests_use} GTest::gmock)
    set(display "")
    if("kit" IN_LIST tests_use)
      set(display --display)
    else()
      target_link_libraries(${name}_tests PRIVATE GTest::gmock_main)
    endif()
    add_test(NAME ${name} COMMAND ${PROJECT_SOURCE_DIR}/testing/in-clean-home ${display} $<TARGET_FILE:${name}_tests>
             WORKING_DIRECTORY ${PROJECT_BINARY_DIR})
    set_tests_properties(${name} PROPERTIES TIMEOUT 900)
    if(name IN_LIST QUVERO_LONG_TESTS)
      set_tests_properties(${name} PROPERTIES COST 100)
    endif()
  endif()
  file(GLOB benches CONFIGURE_DEPENDS bench/*.cpp bench/*.h)
  if(benches AND QUVERO_BENCH)
    add_executable(${name}_bench ${benches})
    quvero_setup(${name}_bench "")
    target_link_libraries(${name}_bench PRIVATE ${name} benchkit ${bench_use})
    set_property(GLOBAL APPEND PROPERTY QUVERO_BENCHES ${name}_bench)
  endif()
endfunction()

function(quvero_library name)
  cmake_parse_arguments(A "" "PCH" "USES;LINKS;TESTS_USE;BENCH_USE" ${ARGN})
  quvero_sources(sources)
  add_library(${name} SHARED ${sources})
  set_target_properties(${name} PROPERTIES OUTPUT_NAME quvero_${name})
  quvero_setup(${name} "${A_PCH}")
  target_link_libraries(${name} PUBLIC ${A_USES} ${A_LINKS} Threads::Threads)
  install(TARGETS ${name} LIBRARY DESTINATION lib)
  quvero_companions(${name} "${A_PCH}" "${A_TESTS_USE}" "${A_BENCH_USE}")
endfunction()

function(quvero_program name)
  cmake_parse_arguments(A "" "PCH" "USES;LINKS;TESTS_USE" ${ARGN})
  quvero_sources(sources)
  add_executable(${name} ${sources})
  quvero_setup(${name} "${A_PCH}")
  target_link_libraries(${name} PRIVATE ${A_USES} ${A_LINKS} Threads::Threads)
endfunction()

# Adds the folders that hold a module already.
function(quvero_rooms)
  foreach(room IN LISTS ARGN)
    if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/${room}/CMakeLists.txt)
      add_subdirectory(${room})
    endif()
  endforeach()
endfunction()
