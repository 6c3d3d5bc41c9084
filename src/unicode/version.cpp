#include <tesselcore/wide_character.h>

#include <cstring>

size_t lxvers(char* out, size_t size) {
  static constexpr char kBanner[] = "PELGAR Version 19.0.0.0.0 - Production";
  static_assert(sizeof kBanner == LX_VERSION_BANNER_SIZE);
  if (size < sizeof kBanner) return 0;
  std::memcpy(out, kBanner, sizeof kBanner);
  return sizeof kBanner;
}
