// The bytes of a file in the making. An image remembers which of its bytes are numbers and which
// are names, so the same builder code yields a file for any byte order and either alphabet.
//
//   Image item;
//   item.add<uint16_t>(count);
//   item.add_record(pair, &CodePair::key, &CodePair::value);
//   write_file(path, item.render(dialect));
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

struct lxdoh;

namespace tessel::datagen {

// The kind of machine that a file is written for.
struct Dialect {
  bool big_endian = false;
  bool ebcdic = false;

  // A name as that machine spells it.
  std::string spell(std::string_view name) const;
};

class Image {
 public:
  size_t size() const { return bytes_.size(); }
  bool empty() const { return bytes_.empty(); }

  template <typename Number>
  void add(std::type_identity_t<Number> value) {
    mark_numbers(add_bytes(&value, sizeof value), sizeof value, sizeof value);
  }

  // The numbers of a vector, an array or a string.
  template <typename Numbers>
  void add_all(const Numbers& values) {
    const size_t bytes = std::size(values) * sizeof values[0];
    mark_numbers(add_bytes(std::data(values), bytes), bytes, sizeof values[0]);
  }

  // `fields` lists the members that depend on the dialect: numbers and arrays of numbers wider
  // than a byte, arrays of char that hold a name, and an object header.
  template <typename Record, typename... Fields>
  void add_record(const Record& record, Fields... fields) {
    [[maybe_unused]] const size_t start = add_bytes(&record, sizeof record);
    (mark_field(start + offset_in(record, record.*fields), record.*fields), ...);
  }

  // Bytes that are the same in every dialect. Returns their offset.
  size_t add_bytes(const void* bytes, size_t size);
  // A name, with NULs up to `field_size`; there must be room for one.
  void add_name(std::string_view name, size_t field_size);
  void add_image(const Image& other);
  void add_zeros(size_t count);
  void align(size_t unit);

  // The byte at `offset` is to tell the dialect, as kPlatformAscii and kPlatformBigEndian.
  void mark_platform(size_t offset);
  void mark_numbers(size_t offset, size_t bytes, size_t width);

  std::string render(const Dialect& dialect) const;

 private:
  // What starts at a byte: one of these, or a number of that width.
  enum Mark : uint8_t { kPlain = 0, kNameCharacter = 0x10, kPlatform = 0x20 };

  template <typename Record, typename Field>
  static size_t offset_in(const Record& record, const Field& field) {
    return reinterpret_cast<const char*>(&field) - reinterpret_cast<const char*>(&record);
  }
  template <typename Field>
  void mark_field(size_t offset, const Field& field) {
    using Element = std::remove_all_extents_t<Field>;
    static_assert(std::is_integral_v<Element>);
    if constexpr (std::is_same_v<Element, char>) {
      mark_name(offset, sizeof field);
    } else {
      mark_numbers(offset, sizeof field, sizeof(Element));
    }
  }
  void mark_field(size_t offset, const lxdoh& header);
  void mark_name(size_t offset, size_t size);

  std::string bytes_;
  std::vector<uint8_t> marks_;
};

// Copies `text` into a record's field, which must have room for its NUL.
void set_text(char* field, size_t field_size, std::string_view text);

template <size_t kSize>
void set_text(char (&field)[kSize], std::string_view text) {
  set_text(field, kSize, text);
}

}  // namespace tessel::datagen
