# The front door; CMake does the work. Each preset builds in build/<preset>.
PREFIX ?= /opt/tesselcore
FUZZ_SECONDS ?= 60
JOBS ?= $(shell nproc)

# $(call build,PRESET,TARGETS[,CONFIGURE OPTIONS])
build = cmake --preset $(1) --log-level=WARNING $(3) && \
	cmake --build --preset $(1) -j $(JOBS) --target $(2)
with_tests = -DBUILD_TESTING=ON
# Whoever only builds the library needs no packages for tests. A folder that has them keeps them.
first_without_tests = $(if $(wildcard build/release/CMakeCache.txt),,-DBUILD_TESTING=OFF)

.PHONY: all example test test-asan test-tsan test-install bench fuzz lint format install clean
.NOTPARALLEL:

all: packages-library
	$(call build,release,all,$(first_without_tests))

# Installs a group of debian-packages.txt, and the groups before it.
packages-%:
	@tools/install-packages $*

example: packages-library
	$(call build,release,run_examples,$(first_without_tests))

test: packages-tests
	$(call build,release,tests,$(with_tests))
	tools/check-boundary
	ctest --preset release -j $(JOBS)

test-asan test-tsan: test-%: packages-tests
	$(call build,$*,tests)
	ctest --preset $* -j $(JOBS)

test-install: all
	tools/check-install

bench: packages-tests
	$(call build,release,run_benchmarks,$(with_tests))

fuzz: packages-clang
	$(call build,fuzz,fuzzers)
	fuzz/run $(FUZZ_SECONDS)

lint: packages-clang
	$(call build,release,all,$(with_tests))
	tools/lint

format: packages-clang
	git ls-files '*.h' '*.c' '*.cpp' | xargs clang-format -i

# Some shells leave the ~ of PREFIX=~/folder as it is.
install: all
	cmake --install build/release --prefix "$(PREFIX:~/%=$(HOME)/%)"

clean:
	rm -rf build
