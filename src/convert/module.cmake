# The vector loops are written by hand. Left to itself the compiler also pairs up the counters, and
# its wide loads then wait for the narrow stores before them: a large part of a short conversion.
target_compile_options(tessel_convert PRIVATE -fno-tree-slp-vectorize)
