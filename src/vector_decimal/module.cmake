set_source_files_properties(vector_decimal/kernels/sse.cpp PROPERTIES COMPILE_OPTIONS -msse4.2)
