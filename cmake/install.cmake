# The library, its headers, and the files by which pkg-config and find_package() find them. The
# folders that make the data install it themselves, below TESSEL_INSTALL_DATADIR.
include(CMakePackageConfigHelpers)

install(TARGETS tesselcore EXPORT tesselcore LIBRARY DESTINATION "${CMAKE_INSTALL_LIBDIR}"
        INCLUDES DESTINATION "${CMAKE_INSTALL_INCLUDEDIR}")
install(DIRECTORY include/tesselcore DESTINATION "${CMAKE_INSTALL_INCLUDEDIR}")

set(package_folder "${CMAKE_INSTALL_LIBDIR}/cmake/tesselcore")
install(EXPORT tesselcore FILE tesselcore-config.cmake NAMESPACE tesselcore::
        DESTINATION "${package_folder}")
write_basic_package_version_file(tesselcore-config-version.cmake COMPATIBILITY SameMajorVersion)
install(FILES "${PROJECT_BINARY_DIR}/tesselcore-config-version.cmake"
        DESTINATION "${package_folder}")

# The pkg-config file names its folders from where it lies, so an installation can be moved.
file(RELATIVE_PATH pc_prefix "${CMAKE_INSTALL_FULL_LIBDIR}/pkgconfig" "${CMAKE_INSTALL_PREFIX}")
string(REGEX REPLACE "/$" "" pc_prefix "${pc_prefix}")
set(pc_includedir "\${prefix}")
cmake_path(APPEND pc_includedir "${CMAKE_INSTALL_INCLUDEDIR}")
set(pc_libdir "\${prefix}")
cmake_path(APPEND pc_libdir "${CMAKE_INSTALL_LIBDIR}")
configure_file(cmake/tesselcore.pc.in tesselcore.pc @ONLY)
install(FILES "${PROJECT_BINARY_DIR}/tesselcore.pc" DESTINATION "${CMAKE_INSTALL_LIBDIR}/pkgconfig")
