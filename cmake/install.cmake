# The library, its headers, and the files by which pkg-config and find_package() find them. The
# folders that make the data install it, beside lib/: the prefix is the VELMAR_HOME of a client.
include(CMakePackageConfigHelpers)

install(TARGETS tesselcore EXPORT tesselcore LIBRARY DESTINATION lib INCLUDES DESTINATION include)
install(DIRECTORY include/tesselcore DESTINATION include)

install(EXPORT tesselcore FILE tesselcore-config.cmake NAMESPACE tesselcore::
        DESTINATION lib/cmake/tesselcore)
write_basic_package_version_file(tesselcore-config-version.cmake COMPATIBILITY SameMinorVersion)
install(FILES "${PROJECT_BINARY_DIR}/tesselcore-config-version.cmake"
        DESTINATION lib/cmake/tesselcore)

configure_file(cmake/tesselcore.pc.in tesselcore.pc @ONLY)
install(FILES "${PROJECT_BINARY_DIR}/tesselcore.pc" DESTINATION lib/pkgconfig)
