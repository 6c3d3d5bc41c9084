#include "messages/compiler/passes.h"

#include <tesselcore/locale_items.h>

#include <cstdio>
#include <utility>

#include "base/utf8.h"
#include "messages/compiler/section_writer.h"
#include "messages/compiler/source_line.h"
#include "messages/names.h"

namespace tessel::messages {
namespace {

constexpr uint32_t kRecommendedEnglishSize = 390;

// What a pass does with the lines of a source. False ends the pass.
class Listener {
 public:
  virtual void on_class_names(const char*) {}
  virtual bool on_message(const ParsedMessage& message, const char* text) = 0;
  virtual bool on_end() { return true; }

 protected:
  ~Listener() = default;
};

bool read_lines(const Source& source, void* stream, const LineParser& parser, Listener& listener) {
  int64_t previous_number = -1;
  for (uint32_t line_number = 1;; ++line_number) {
    // With a zero unit behind it, at either parity, whatever the callback stores.
    char buffer[LMS_SOURCE_LINE_SIZE + 3] = {};
    if (source.read(stream, buffer, LMS_SOURCE_LINE_SIZE) == 0) return listener.on_end();
    const char* line = line_number == 1 ? utf8::without_byte_order_mark(buffer).data() : buffer;
    const LineKind kind = parser.kind_of(line);
    if (kind == LineKind::kClass) listener.on_class_names(line + std::strlen("/c"));
    if (kind != LineKind::kMessage) continue;

    char text[LMS_MAX_TEXT_SIZE];
    const std::optional<ParsedMessage> message = parser.parse_message(line, text);
    if (!message) {
      std::fprintf(stderr, "Error occurred on line %u\n", line_number);
      return false;
    }
    if (message->record.key <= previous_number) {
      std::fprintf(stderr, "Messages NOT sorted!; see line %u\n", line_number);
      return false;
    }
    previous_number = message->record.key;
    if (!listener.on_message(*message, text)) return false;
  }
}

bool read_source(const Source& source, bool wide, Listener& listener) {
  const int escape = lmsgbsl(source.language, source.glo);
  void* stream = source.open(source.name, "r", escape);
  if (stream == nullptr) {
    std::fprintf(stderr, "Couldn't open %s\n", source.name);
    return false;
  }
  const LineParser parser(source.language, source.glo, escape, wide);
  const bool complete = read_lines(source, stream, parser, listener);
  if (source.close(stream) == 0) return complete;
  std::fputs("Message text file not closed!\n", stderr);
  return false;
}

class HighestNumber final : public Listener {
 public:
  explicit HighestNumber(uint32_t& highest) : highest_(highest) { highest_ = 0; }

  bool on_message(const ParsedMessage& message, const char*) override {
    highest_ = message.record.key;
    return true;
  }

 private:
  uint32_t& highest_;
};

class BlockBuilder final : public Listener {
 public:
  BlockBuilder(const BlockPass& pass, bool is_english, Totals& totals)
      : pass_(pass),
        is_english_(is_english),
        totals_(totals),
        writers_{{writer_of(kLower, kMessages), writer_of(kLower, kClasses)},
                 {writer_of(kUpper, kMessages), writer_of(kUpper, kClasses)}} {}

  void on_class_names(const char* names) override {
    add_class_names(names, class_, class_text_ + class_.length, sizeof class_text_);
  }

  bool on_message(const ParsedMessage& message, const char* text) override {
    if (!flush_class()) return false;
    Record record = message.record;
    ++totals_.count;
    totals_.lowest = std::min(totals_.lowest, record.key);
    totals_.highest = record.key;
    totals_.text_size += record.length;
    if (pass_.file != nullptr) remark_on(message);
    last_key_ = key_of(record.key);
    record.key = last_key_.value;
    return writers_[last_key_.half][kMessages].add(record, text);
  }

  bool on_end() override {
    if (!flush_class()) return false;
    for (const Part part : {kMessages, kClasses}) {
      if (!finish(kLower, part) || (pass_.wide && !finish(kUpper, part))) return false;
    }
    return !(pass_.strict && has_cut_text_);
  }

 private:
  SectionWriter writer_of(Half half, Part part) const {
    if (pass_.header == nullptr) return {nullptr, {}, part, pass_.wide};
    return {pass_.file, Layout(*pass_.header).section(half, part), part, pass_.wide};
  }

  void remark_on(const ParsedMessage& message) {
    const Record& record = message.record;
    if (pass_.strict && is_english_ && record.length > kRecommendedEnglishSize) {
      std::fprintf(stderr,
                   "INFO: Message %u exceeds the recommended English message length of %u bytes\n",
                   record.key, kRecommendedEnglishSize);
    }
    if (message.cut) warn_of_cut(record.key);
    has_cut_text_ |= message.cut;
  }

  // The class lines since the last message make one class, which belongs to that message.
  bool flush_class() {
    if (class_.value == 0) return true;
    class_.key = last_key_.value;
    return writers_[last_key_.half][kClasses].add(std::exchange(class_, {}), class_text_);
  }

  bool finish(Half half, Part part) {
    const bool written = writers_[half][part].finish();
    totals_.data_blocks[half][part] = writers_[half][part].data_blocks();
    return written;
  }

  const BlockPass pass_;
  const bool is_english_;
  Totals& totals_;
  SectionWriter writers_[2][2];
  Key last_key_ = {kLower, kNoKey};
  Record class_;
  char class_text_[LMS_MAX_CLASS_SIZE];
  bool has_cut_text_ = false;
};

}  // namespace

bool find_highest(const Source& source, bool wide, uint32_t& highest) {
  HighestNumber listener(highest);
  return read_source(source, wide, listener);
}

bool build_blocks(const Source& source, const BlockPass& pass, Totals& totals) {
  const ItemText language =
      ascii_item(*source.language, LX_ITEM_LANGUAGE_ABBREVIATION, *source.glo);
  totals = {};
  BlockBuilder builder(pass, ascii::equal_ignoring_case(language.data(), "US"), totals);
  return read_source(source, pass.wide, builder);
}

}  // namespace tessel::messages

using namespace tessel::messages;

boolean lmsgpasmax(const char* name, lmsgopenf open, lmsgreadf read, lmsgclosef close, ub4* highest,
                   boolean wide, const lxhnd* language, lxglo* glo) {
  return find_highest({name, open, read, close, language, glo}, wide, *highest);
}

boolean lmsgpas(const char* name, lmsgopenf open, lmsgreadf read, lmsgclosef close, ub4* lowest,
                ub4* highest, ub4* count, ub4* message_blocks, ub4* text_size, ub4* class_blocks,
                const lmsheader* header, slmsfile* file, ub4 strict, const lxhnd* language,
                lxglo* glo) {
  Totals totals;
  const bool built = build_blocks({name, open, read, close, language, glo},
                                  {false, strict != 0, header, file}, totals);
  totals.store(lowest, highest, count, text_size);
  totals.store_blocks(kLower, message_blocks, class_blocks);
  return built;
}

boolean lmsgpas2(const char* name, lmsgopenf open, lmsgreadf read, lmsgclosef close, ub4* lowest,
                 ub4* highest, ub4* count, ub4* message_blocks, ub4* upper_message_blocks,
                 ub4* text_size, ub4* class_blocks, ub4* upper_class_blocks,
                 const lmsheader* header, slmsfile* file, ub4 strict, const lxhnd* language,
                 lxglo* glo) {
  Totals totals;
  const bool built = build_blocks({name, open, read, close, language, glo},
                                  {true, strict != 0, header, file}, totals);
  totals.store(lowest, highest, count, text_size);
  totals.store_blocks(kLower, message_blocks, class_blocks);
  totals.store_blocks(kUpper, upper_message_blocks, upper_class_blocks);
  return built;
}
