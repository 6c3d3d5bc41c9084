# Threads and signal dispositions keep pointers into the library (key destructors, the dispatcher),
# so dlclose() must not unmap it.
target_link_options(tesselcore PRIVATE "LINKER:-z,nodelete")
