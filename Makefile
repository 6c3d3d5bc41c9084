# The front door; CMake does the work. Each preset builds in build/<preset>.
PREFIX ?= /usr/local
FUZZ_SECONDS ?= 60
JOBS ?= $(shell nproc)

# $(call build,PRESET,TARGETS)
build = cmake --preset $(1) --log-level=WARNING && cmake --build --preset $(1) -j $(JOBS) --target $(2)

.PHONY: all packages example test test-asan test-tsan test-install bench fuzz lint format install clean
.NOTPARALLEL:

all: packages
	$(call build,release,all)

packages:
	@tools/install-packages

example: packages
	$(call build,release,run_examples)

test: packages
	$(call build,release,tests)
	tools/check-boundary
	ctest --preset release -j $(JOBS)

test-asan test-tsan: test-%: packages
	$(call build,$*,tests)
	ctest --preset $* -j $(JOBS)

test-install: all
	tools/check-install

bench: packages
	$(call build,release,run_benchmarks)

fuzz: packages
	$(call build,fuzz,fuzzers)
	fuzz/run $(FUZZ_SECONDS)

lint: all
	tools/lint

format: packages
	git ls-files '*.h' '*.c' '*.cpp' | xargs clang-format -i

install: all
	cmake --install build/release --prefix $(PREFIX)

clean:
	rm -rf build
