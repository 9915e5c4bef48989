# What `cmake --install` puts where. The component `core` is complete without the component `gpl`, which holds what
# is under the GPL: the PDF module and most dictionaries.
include(CMakePackageConfigHelpers)
set(CMAKE_INSTALL_DEFAULT_COMPONENT_NAME core)

# Libraries and command

set(libraries zelk_reader zelk zelk_host)
set_target_properties(${libraries} PROPERTIES VERSION ${PROJECT_VERSION}
  SOVERSION ${PROJECT_VERSION_MAJOR}.${PROJECT_VERSION_MINOR})
set_target_properties(zelk_reader PROPERTIES EXPORT_NAME reader)
set_target_properties(zelk PROPERTIES EXPORT_NAME engine)
set_target_properties(zelk_host PROPERTIES EXPORT_NAME host)
foreach(library ${libraries})
  target_compile_features(${library} INTERFACE cxx_std_20)
  get_target_property(name ${library} EXPORT_NAME)
  add_library(zelk::${name} ALIAS ${library})  # for a project that has this one as a part
endforeach()

# An installation can be moved as a whole: the command finds its libraries and its data relative to itself.
file(RELATIVE_PATH libraries_from_command ${CMAKE_INSTALL_FULL_BINDIR} ${CMAKE_INSTALL_FULL_LIBDIR})
if(APPLE)
  set(own_folder @loader_path)
else()
  set(own_folder $ORIGIN)
endif()
set_target_properties(zelk zelk_reader PROPERTIES INSTALL_RPATH ${own_folder})
set_target_properties(zelk_command PROPERTIES INSTALL_RPATH ${own_folder}/${libraries_from_command})

install(TARGETS zelk_command)
install(TARGETS zelk_reader EXPORT zelk INCLUDES DESTINATION ${CMAKE_INSTALL_INCLUDEDIR})
# A caller writes <zelk/engine/face/zelk.h>, and the headers themselves "engine/...".
install(TARGETS zelk zelk_host EXPORT zelk
  INCLUDES DESTINATION ${CMAKE_INSTALL_INCLUDEDIR} ${CMAKE_INSTALL_INCLUDEDIR}/zelk)
if(TARGET zelk_pdf)
  set_target_properties(zelk_pdf PROPERTIES INSTALL_RPATH ${own_folder})
  install(TARGETS zelk_pdf LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR} COMPONENT gpl)
endif()

# Headers

install(DIRECTORY reader/include/zelk TYPE INCLUDE)

# What a program needs that calls the engine itself. These are installed with whatever they include, and no others.
set(pending engine/face/zelk.h engine/face/locate/blocking_driver.h engine/layout/decomp/entry.h
  engine/geometry/outline/vertex_polygon.h host/page/page_loader.h host/page/pdf_info.h
  host/page/preparation/image_file.h host/services/files.h host/services/log.h host/services/settings.h)
set(installed_headers "")
while(pending)
  list(POP_FRONT pending header)
  if(NOT header IN_LIST installed_headers)
    list(APPEND installed_headers ${header})
    get_filename_component(folder ${header} DIRECTORY)
    install(FILES ${header} DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/zelk/${folder})
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${header})
    file(STRINGS ${header} includes REGEX "^#include \"")
    list(TRANSFORM includes REPLACE "^#include \"([^\"]+)\".*" "\\1")
    list(APPEND pending ${includes})
  endif()
endwhile()

# find_package(zelk) and pkg-config

set(package_folder ${CMAKE_INSTALL_LIBDIR}/cmake/zelk)
install(EXPORT zelk NAMESPACE zelk:: FILE zelk-config.cmake DESTINATION ${package_folder})
write_basic_package_version_file(zelk-config-version.cmake COMPATIBILITY SameMinorVersion)
install(FILES ${CMAKE_CURRENT_BINARY_DIR}/zelk-config-version.cmake DESTINATION ${package_folder})

file(RELATIVE_PATH headers_from_libraries ${CMAKE_INSTALL_FULL_LIBDIR} ${CMAKE_INSTALL_FULL_INCLUDEDIR})
configure_file(${CMAKE_CURRENT_LIST_DIR}/zelk.pc.in zelk.pc @ONLY)
install(FILES ${CMAKE_CURRENT_BINARY_DIR}/zelk.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)

# Data and notices

set(data ${PROJECT_SOURCE_DIR}/data)
install(DIRECTORY ${data}/ DESTINATION share/zelk PATTERN words-*.bin EXCLUDE)
install(FILES ${data}/words-eng.bin DESTINATION share/zelk)
install(DIRECTORY ${data}/ DESTINATION share/zelk COMPONENT gpl FILES_MATCHING PATTERN words-*.bin
  PATTERN words-eng.bin EXCLUDE)
install(FILES ${PROJECT_SOURCE_DIR}/THIRD-PARTY.md TYPE DOC)
install(DIRECTORY ${PROJECT_SOURCE_DIR}/licences TYPE DOC)
