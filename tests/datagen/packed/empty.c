/* A shared library with nothing in it. */
typedef int nothing;
