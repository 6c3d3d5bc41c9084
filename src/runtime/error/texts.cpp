// The texts of error records: "FAC-00012: " and the message, with the record's arguments put in.
// All that is written here is in the character set of the context's language.
#include <tesselcore/text_string.h>

#include <algorithm>

#include "base/byte_writer.h"
#include "runtime/arguments/entries.h"
#include "runtime/error/manager.h"
#include "runtime/format/engine.h"

using namespace tessel;
using namespace tessel::runtime;

namespace {

constexpr size_t kTextSize = 768;
constexpr size_t kNumberDigits = 5;

// A terminated text in a buffer, which is cut where the buffer ends.
class Text {
 public:
  Text(const lemstate& state, void* buffer, size_t size)
      : alphabet_(*state.language, state.data.area()),
        size_(size),
        cursor_(output_cursor(buffer, *state.language)),
        out_(alphabet_, cursor_, size - std::min(size, alphabet_.unit_size()), state.data.area()) {}

  Output& out() { return out_; }
  size_t length() const { return LXMCUR_OFFSET(&cursor_); }
  ByteSpan bytes() const { return {cursor_.start, length()}; }

  // Adds as many whole characters as fit with their closing shift byte. Returns whether all did.
  bool append(ByteSpan text) {
    if (text.size() <= out_.room()) return out_.put_bytes(text);
    if (alphabet_.switched_runs().occur()) return out_.put_text(text);
    out_.advance(lxsCpStr(cursor_.position, out_.room(), text.data(), text.size(), LX_TEXT_RAW,
                          cursor_.handle, out_.area()));
    return false;
  }

  // Adds the text of a message. Returns whether the file has it.
  bool append_message(lmshnd& file, uint32_t number) {
    char message[2 * kTextSize] = {};
    lmsagbf(&file, number, message, sizeof message);
    append(
        byte_span(message, text_length(message, sizeof message, has_wide_units(cursor_.handle))));
    return file.status != LMS_STATUS_NOT_FOUND && file.status != LMS_STATUS_BAD_FILE;
  }

  bool ends_line() const {
    const size_t unit = alphabet_.unit_size();
    return length() >= unit && alphabet_.ascii_at(cursor_.position - unit) == '\n';
  }
  void drop_line_end() { out_.cut_to(length() - (ends_line() ? alphabet_.unit_size() : 0)); }

  size_t terminate() {
    std::memset(cursor_.position, 0, std::min(size_, alphabet_.unit_size()));
    return length();
  }

 private:
  Alphabet alphabet_;
  size_t size_;
  lxmcur cursor_;
  Output out_;
};

void write_prefix(Text& text, std::string_view facility, uint32_t number) {
  char digits[16];
  ByteWriter rest(digits, sizeof digits);
  rest.put('-');
  rest.append_decimal(number, kNumberDigits);
  rest.append(": ");
  text.out().put(facility);
  text.out().put(rest.text());
}

lemcached* find_file(const ManagerOperation& operation, const char* directory,
                     std::string_view product, std::string_view facility) {
  MessageFiles& files = operation.context().shared->message_files;
  lemcached* file = files.find_or_open(operation.state(), directory, product, facility);
  if (file == nullptr) {
    operation.report(LEM_ERROR_CALL_FAILED, directory != nullptr ? "lempgsh" : "lempgmh", "lmserr");
  }
  return file;
}

// Appends the message, or the words that say why it is missing. Returns which.
bool write_message(const ManagerOperation& operation, Text& text, std::string_view product,
                   std::string_view facility, uint32_t number) {
  const lemctx& context = operation.context();
  lemcached* file = find_file(operation, context.message_directory, product, facility);
  if (file == nullptr) {
    text.out().put("file not found");
    operation.report(LEM_ERROR_OTHER, "lempgfm", "Couldn't open message file");
    return false;
  }
  const size_t start = text.length();
  if (text.append_message(file->handle, number)) return true;
  const auto other_number = context.hooks->other_number;
  const uint32_t other = other_number != nullptr ? other_number(context.state->user, number) : 0;
  // The hook may have asked for other texts, and so have closed the file.
  file = other == 0 ? nullptr : find_file(operation, context.message_directory, product, facility);
  if (file != nullptr) {
    text.out().cut_to(start);
    if (text.append_message(file->handle, other)) return true;
    text.out().cut_to(start);
    text.append_message(file->handle, number);
  }
  operation.report(LEM_ERROR_BAD_ARGUMENT, "lempgfm", "lmserr");
  return false;
}

// Points a text argument that is in ASCII at a copy in the character set of `copies`.
void transcode_argument(lsfarg& argument, Text& copies) {
  if (argument.type != LSFTXTP || argument.value.pointer == nullptr) return;
  const std::string_view ascii(static_cast<const char*>(argument.value.pointer));
  // A name that a caller gave may be in that set already.
  if (std::any_of(ascii.begin(), ascii.end(),
                  [](uint8_t byte) { return byte >= Alphabet::kNotAscii; })) {
    return;
  }
  const size_t start = copies.length();
  copies.out().put(ascii);
  argument.value.pointer = copies.bytes().data() + start;
  argument.length = copies.length() - start + 1;
}

// Appends a terminated format with the record's arguments put in; false when they do not suit it.
bool append_formatted(const lemstate& state, const lwemrecord& record, const char* format,
                      Text& text) {
  lsfarg entries[LSF_MAX_ARGUMENTS];
  const uint32_t count = lwsfdcnt(record.arguments, nullptr);
  std::copy_n(record.arguments->entries, count, entries);
  char copies_buffer[kTextSize];
  Text copies(state, copies_buffer, sizeof copies_buffer);
  if (record.has_own_texts && !copies.out().alphabet().is_ascii()) {
    for (lsfarg& entry : std::span(entries, count)) transcode_argument(entry, copies);
  }

  // The formatter may stop in double-byte mode when it runs out of room. What it wrote is then too
  // long to follow the prefix, and append() cuts it with a closing shift byte.
  char buffer[kTextSize];
  Text formatted(state, buffer, sizeof buffer);
  Fault fault;
  const int status =
      format_into(*state.formatter, formatted.out(), format, {entries, count}, fault);
  if (status != 0 && status != LSF_OUTPUT_FULL) return false;
  text.append(formatted.bytes());
  return true;
}

// Writes the text of a record; false when it has none.
bool write_record(const ManagerOperation& operation, const lwemrecord& record, Text& text) {
  char buffer[kTextSize];
  if (record.kind == LEM_KIND_EXCEPTION) {
    text.out().put({buffer, slcgems(&record.payload, buffer, sizeof buffer)});
    return text.length() != 0;
  }
  if (!operation.ensure_formatter()) return false;
  const FacilityNames& names = record.names;
  write_prefix(text, names.facility.view(), record.number);

  Text format(operation.state(), buffer, sizeof buffer);
  const bool found =
      write_message(operation, format, names.product.view(), names.facility.view(), record.number);
  const uint32_t count = lwsfdcnt(record.arguments, nullptr);
  if (count == 0) {
    text.append(format.bytes());
    return true;
  }
  format.terminate();
  if (found && append_formatted(operation.state(), record, buffer, text)) return true;

  // The words that say what is missing name the product and the facility, so they must not be read
  // as a format. A message that the arguments do not suit is shown as it stands, too.
  format.drop_line_end();
  text.append(format.bytes());
  format.out().cut_to(0);
  format.out().put("; arguments:");
  for (uint32_t argument = 0; argument < count; ++argument) format.out().put(" [%s]");
  format.terminate();
  append_formatted(operation.state(), record, buffer, text);
  return true;
}

// The text of a record, which may be missing, in `buffer`; empty when there is none.
ByteSpan text_of(const ManagerOperation& operation, const lwemrecord* record,
                 char (&buffer)[kTextSize]) {
  if (record == nullptr) {
    operation.report(LEM_ERROR_OTHER, "lempgem", "Unknown exception type");
    return {};
  }
  Text text(operation.state(), buffer, kTextSize);
  return write_record(operation, *record, text) ? text.bytes() : ByteSpan();
}

const lwemrecord* next_older(lwemenv& environment, const lwemrecord& record) {
  const OwnerLock lock(environment.mutex);
  return lwemenv::Records::older_than(record).newest();
}

// The checks that open an operation which fills a caller's buffer. It leaves the buffer empty.
bool can_write(const ManagerOperation& operation, char* buffer, int64_t size, const char* name) {
  if (buffer == nullptr || size <= 0) {
    operation.report(LEM_ERROR_BAD_ARGUMENT, "length", name);
    return false;
  }
  buffer[0] = '\0';
  return operation.ensure_language(name);
}

// The checks that open an operation on a message file.
bool can_look_up(const ManagerOperation& operation, const char* facility, const char* product,
                 const char* name) {
  if (facility == nullptr || product == nullptr) {
    operation.report(LEM_ERROR_BAD_ARGUMENT, facility == nullptr ? "fac" : "prod", name);
    return false;
  }
  if (operation.ensure_language()) return true;
  operation.report(LEM_ERROR_UNAVAILABLE, "lxmeta", name);
  return false;
}

}  // namespace

ub4 lempgem(lemctx* context, sb4 position, char* buffer, sb4 size) {
  if (!is_started(context)) return 0;
  const ManagerOperation operation(*context);
  if (!can_write(operation, buffer, size, "lempgem")) return 0;
  char whole[kTextSize];
  const lwemrecord* record = lwemgne(environment_of(context), position);
  const ByteSpan record_text = text_of(operation, record, whole);
  Text text(operation.state(), buffer, size);
  text.append(record_text);
  return text.terminate();
}

size_t lemgem(lemctx* context, sb4 position, char* buffer, ub4 size) {
  return position > 0 ? lempgem(context, position, buffer, std::min<ub4>(size, INT32_MAX)) : 0;
}

ub4 lembem(lemctx* context, boolean all, char* buffer, sb4 size) {
  if (!is_started(context)) return LEM_NO_NUMBER;
  const ManagerOperation operation(*context);
  if (!can_write(operation, buffer, size, "lembem")) return std::min(size, 0);
  if (all == 0) return lempgem(context, 1, buffer, size);

  Text text(operation.state(), buffer, size);
  // Each missing file or message adds records of its own on top.
  lwemenv& environment = *environment_of(context);
  const lwemrecord* record = lwemgne(&environment, -1);
  for (; record != nullptr && text.out().room() != 0; record = next_older(environment, *record)) {
    char whole[kTextSize];
    const ByteSpan line = text_of(operation, record, whole);
    if (line.empty()) operation.report(LEM_ERROR_CALL_FAILED, "lembem", "lemgem/slgems");
    if (line.empty() || !text.append(line)) break;
    if (!text.ends_line()) text.out().put("\n");
  }
  return text.terminate();
}

size_t lempgfm(lemctx* context, const char* facility, size_t facility_size, const char* product,
               size_t product_size, ub4 number, char* buffer, size_t size) {
  if (!is_started(context)) return 0;
  const ManagerOperation operation(*context);
  if (buffer == nullptr || size == 0 || number == 0) {
    operation.report(LEM_ERROR_BAD_ARGUMENT, buffer && size != 0 ? "ec" : "length", "lempgfm");
    return 0;
  }
  buffer[0] = '\0';
  if (!can_look_up(operation, facility, product, "lempgfm")) return 0;
  Text text(operation.state(), buffer, size);
  const std::string_view name = tessel::bounded_text(facility, facility_size);
  write_prefix(text, name, number);
  const bool found =
      write_message(operation, text, tessel::bounded_text(product, product_size), name, number);
  const size_t length = text.terminate();
  return found ? length : 0;
}

lemcached* lempgmh(lemctx* context, const char* facility, size_t facility_size, const char* product,
                   size_t product_size) {
  if (!is_started(context)) return nullptr;
  const ManagerOperation operation(*context);
  if (!can_look_up(operation, facility, product, "lempgmh")) return nullptr;
  return find_file(operation, nullptr, tessel::bounded_text(product, product_size),
                   tessel::bounded_text(facility, facility_size));
}

lemcached* lempgsh(lemctx* context, const char* facility, size_t facility_size, const char* product,
                   size_t product_size) {
  if (!is_started(context)) return nullptr;
  const ManagerOperation operation(*context);
  if (!can_look_up(operation, facility, product, "lempgsh")) return nullptr;
  return find_file(operation, context->message_directory,
                   tessel::bounded_text(product, product_size),
                   tessel::bounded_text(facility, facility_size));
}
