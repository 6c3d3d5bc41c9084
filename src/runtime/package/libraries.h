// Finding and opening the shared libraries of packages. Both return the open library, or null.
#pragma once

#include <string_view>

namespace tessel::runtime {

// For "lib/libx.so.19", opens the newest of libx.so.19 and libx.so.19.N in $VELMAR_HOME/lib.
void* open_under_install_root(std::string_view path);

// Opens a data library of a compact installation, in which it lies in one directory with this
// library and the client library. That directory becomes the home of packed files, if none is set.
void* open_beside_core(std::string_view name);

}  // namespace tessel::runtime
