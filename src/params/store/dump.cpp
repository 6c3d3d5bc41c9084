// Writing the store as a parameter file that reads back.
#include <tesselcore/number_text.h>
#include <tesselcore/os_calls.h>

#include <charconv>
#include <cstdio>

#include "params/read/read.h"
#include "params/store/store.h"
#include "params/texts.h"

namespace tessel::params {
namespace {

// In characters. A NUMBER gets the second only when the first would round it.
constexpr size_t kUsualNumberRoom = 42;
constexpr size_t kFullNumberRoom = 48;

// Whether a text can stand bare, needs quotes, or cannot be written in a way that reads back the
// same.
enum class Spelling { kPlain, kQuoted, kImpossible };

// Judges the text in one pass. One unwritable character outweighs everything else, and an empty
// text needs quotes because nothing would be left of it without them. A hyphen may stand bare even
// where is_special() holds for it.
Spelling spelling_of(const Alphabet& alphabet, ByteSpan text) {
  bool is_empty = true;  // also when it is all shift bytes
  bool is_plain = true;
  bool is_possible = true;
  char previous[2] = {};  // the last one first
  const bool is_whole = alphabet.for_each_character(text, [&](ByteSpan character) {
    const char c = alphabet.basic(character);
    const uint16_t classes = alphabet.charset().class_of(character);
    // Even in quotes, a backslash at the end of a line joins the next.
    const char before_end = previous[0] == '\r' ? previous[1] : previous[0];
    // Two characters of history are needed for a line end of two. In backslash, CR, LF, the LF
    // finds previous = {CR, backslash}, looks past the CR and makes the text impossible.
    const bool joins_lines = c == '\n' && before_end == '\\';
    is_possible &= alphabet.is_writable(character, classes) && !joins_lines;
    is_plain &= (classes & LX_CLASS_SPACE) == 0 && c != '\\' && (!is_special(c) || c == '-');
    is_empty = false;
    previous[1] = std::exchange(previous[0], c);
  });
  if (!is_whole || !is_possible) return Spelling::kImpossible;
  return is_plain && !is_empty ? Spelling::kPlain : Spelling::kQuoted;
}

// Builds the line for one value. write_line makes a new one for each value, so no text is carried
// over from the line before.
class Line {
 public:
  explicit Line(const lrmctx& context) : context_(context), alphabet_(context), text_(alphabet_) {}

  // Nothing if the value cannot be written, or memory runs out.
  std::optional<ByteSpan> build(const lrmkey& key, const lrmvalue& value) {
    // A value of unknown kind is no failure: its line holds just the comment, if there is one, and
    // the line end.
    if (is_known_kind(value.kind)) {
      text_.put_text(bytes_of(context_, key.name));
      text_.put_ascii("=");
      if (!put_value(value)) return std::nullopt;
    }
    if (value.comment != nullptr) put_comment(bytes_of(context_, value.comment));
    text_.put_ascii("\n");
    return text_.finish();
  }

 private:
  bool put_value(const lrmvalue& value) {
    const auto* bytes = static_cast<const uint8_t*>(value.value);
    switch (value.kind) {
      case LRM_BOOLEAN: return put_integer(*bytes != 0 ? 1 : 0);
      // INT32_MIN counts as unwritable: the && yields false before anything is put, and build
      // gives up the line.
      case LRM_INTEGER: return load<sb4>(bytes) != INT32_MIN && put_integer(load<sb4>(bytes));
      case LRM_UNSIGNED64: return put_integer(load<ub8>(bytes));
      case LRM_NUMBER: return put_number(bytes);
      default: return put_text(bytes_of(context_, bytes));
    }
  }

  template <typename Integer>
  bool put_integer(Integer value) {
    // Room for the longest case, 18446744073709551615, which has 20 digits. std::to_chars writes
    // no terminator, so none is counted.
    char digits[20];
    text_.put_ascii({digits, std::to_chars(digits, std::end(digits), value).ptr});
    return true;
  }

  // Tries the shorter form first and takes a form only if parsing it gives an equal number. If
  // neither does, the value counts as unwritable and is not stored rounded.
  bool put_number(const lnxnum* value) {
    for (const size_t room : {kUsualNumberRoom, kFullNumberRoom}) {
      alignas(lxuchar) uint8_t text[kFullNumberRoom * sizeof(lxuchar)];
      uint32_t length = 0;
      // The size is in bytes: at a terminator width of 2 the two attempts get 84 and 96. The
      // buffer is enough while that width does not exceed sizeof(lxuchar).
      const auto size = static_cast<int32_t>(room * context_.terminator_width);
      const int status =
          lnxn2coptg(value, 0, text, size, context_.language, &length, 0, context_.glo);
      if (status == LNX_OK && reads_back({text, length}, value)) return put_text({text, length});
    }
    return false;
  }

  bool reads_back(ByteSpan text, const lnxnum* value) const {
    lnxnum again[LNX_PREFIXED_SIZE];
    size_t consumed = 0;
    lnxcpng(text.data(), text.size(), again, nullptr, 0, 0, 0, 0, &consumed, context_.language,
            context_.glo);
    // The order matters: again has no initial value, so it is compared only once something was
    // consumed.
    return consumed != 0 && lnxcmp(again, 0, value, 0) == 0;
  }

  bool put_text(ByteSpan text) {
    const Spelling spelling = spelling_of(alphabet_, text);
    const std::string_view quote = spelling == Spelling::kQuoted ? "\"" : "";
    text_.put_ascii(quote);
    alphabet_.for_each_character(text, [&](ByteSpan character) {
      // A double quote inside the text is doubled, so a"b is put as a""b.
      if (alphabet_.basic(character) == '"') text_.put(character);
      text_.put(character);
    });
    text_.put_ascii(quote);
    // An impossible text has been put by now too; the false makes build drop the line.
    return spelling != Spelling::kImpossible;
  }

  // Unlike a value, a comment does not fail the line. A character that cannot be written becomes a
  // space, and so does a line feed, since what follows it would otherwise be read as a parameter:
  // "old", line feed, "new" is put as " #old new".
  void put_comment(ByteSpan comment) {
    text_.put_ascii(" #");
    alphabet_.for_each_character(comment, [&](ByteSpan character) {
      const bool is_harmless =
          alphabet_.basic(character) != '\n' &&
          alphabet_.is_writable(character, alphabet_.charset().class_of(character));
      text_.put(is_harmless ? text::Character(character) : alphabet_.native(' '));
    });
  }

  const lrmctx& context_;
  // Must stay declared before text_, which is constructed from it.
  Alphabet alphabet_;
  TextBuilder text_;
};

bool write_bytes(FILE* file, ByteSpan bytes) {
  return std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
}

bool write_line(const lrmctx& context, FILE* file, const lrmkey& key, const lrmvalue& value) {
  Line line(context);
  const std::optional<ByteSpan> text = line.build(key, value);
  if (!text) return false;
  if (context.utf16 == 0) return write_bytes(file, *text);
  // In UTF-16 mode the reader takes every file for UTF-16.
  UnitText converted;
  return converted.assign(context, *text) && write_bytes(file, converted.bytes());
}

}  // namespace
}  // namespace tessel::params

using namespace tessel::params;

sword lrmdtf(lrmhandle* handle, const char* file_name) {
  lrmctx* context = owner_of(handle);
  if (context == nullptr || file_name == nullptr) return LRM_ERROR_BAD_ARGUMENT;
  // In fopen's terms, x makes the open fail if the file exists, so an earlier dump is not
  // overwritten.
  FILE* file = ssOswFopen(file_name, "wxe");
  if (file == nullptr) return report_file(*context, LRM_ERROR_FILE, file_name);

  bool is_complete = true;
  const auto write_keys = [&](bool of_files) {
    for_each_link(context->keys, [&](const lrmkeynode& node) {
      // The first value decides for the whole key, so its values stay together in one pass. This
      // needs a listed key to have at least one value.
      if ((node.key->values->kind == LRM_FILE_NAME) != of_files) return;
      for_each_link(node.key->values, [&](const lrmvalue& value) {
        // Because &= does not short-circuit, writing goes on after a failure. The file then lacks
        // what could not be written, and the result is LRM_FAILED.
        is_complete &= write_line(*context, file, *node.key, value);
      });
    });
  };
  // Whoever reads this back also reads the files that it names. What follows has the last word.
  write_keys(/*of_files=*/true);
  write_keys(/*of_files=*/false);
  // Buffered bytes may reach the disk only now, so a failed close counts as an incomplete file.
  is_complete &= ssOswFclose(file) == 0;
  return is_complete ? 0 : LRM_FAILED;
}
