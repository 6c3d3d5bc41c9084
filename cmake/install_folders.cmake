# Where the data is installed, and who may enter the folders.
set(TESSEL_INSTALL_DATADIR "." CACHE STRING
    "The folder of the data, below the prefix; a client's VELMAR_HOME names it")
cmake_path(SET TESSEL_INSTALL_ZAZEVUV NORMALIZE "${TESSEL_INSTALL_DATADIR}/zazevuv")

# Services run as other users than whoever installs. The folders that CMake makes on the way to a file
# would be closed to them under a umask such as 027, so the missing ones are made here, first.
set(folders "${CMAKE_INSTALL_INCLUDEDIR}" "${CMAKE_INSTALL_LIBDIR}/pkgconfig"
    "${CMAKE_INSTALL_LIBDIR}/cmake/tesselcore" "${TESSEL_INSTALL_ZAZEVUV}")
install(CODE "set(folders \"${folders}\")")
install(CODE [[
  function(make_open_folder folder)
    if(folder STREQUAL "" OR EXISTS "${folder}")
      return()
    endif()
    cmake_path(GET folder PARENT_PATH parent)
    make_open_folder("${parent}")
    file(MAKE_DIRECTORY "${folder}")
    file(CHMOD "${folder}" PERMISSIONS OWNER_READ OWNER_WRITE OWNER_EXECUTE
         GROUP_READ GROUP_EXECUTE WORLD_READ WORLD_EXECUTE)
  endfunction()
  foreach(folder IN LISTS folders)
    cmake_path(ABSOLUTE_PATH folder BASE_DIRECTORY "${CMAKE_INSTALL_PREFIX}" NORMALIZE)
    make_open_folder("$ENV{DESTDIR}${folder}")
  endforeach()
]])
