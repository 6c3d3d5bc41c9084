// Three passes make a file: one checks the source and so chooses the format, one counts the blocks
// for the header, and one writes them. The file is not touched before the last.
#include <tesselcore/locale_items.h>

#include <cstdio>

#include "messages/compiler/passes.h"
#include "messages/compiler/section_writer.h"
#include "messages/names.h"

namespace tessel::messages {
namespace {

lmssection section_of(uint32_t data_blocks) {
  if (data_blocks == 0) return {};
  return {1, index_blocks_for(data_blocks), data_blocks};
}

void describe(lmsheader& header, const Totals& totals, bool wide) {
  header.format = wide ? LMS_FORMAT_WIDE : LMS_FORMAT_NARROW;
  header.header_blocks = 1;
  header.lowest_number = totals.lowest;
  header.highest_number = totals.highest;
  header.message_count = totals.count;
  header.text_size = totals.text_size;
  header.entry_fields = Record::size(wide) / sizeof(ub2);
  header.lower_messages = section_of(totals.data_blocks[kLower][kMessages]);
  header.lower_classes = section_of(totals.data_blocks[kLower][kClasses]);
  header.upper_messages = section_of(totals.data_blocks[kUpper][kMessages]);
  header.upper_classes = section_of(totals.data_blocks[kUpper][kClasses]);
}

// The first two passes. `header` is zero.
bool plan(const Source& source, bool wide_numbers, lmsheader& header) {
  uint32_t highest = 0;
  if (!find_highest(source, wide_numbers, highest)) return false;
  const bool wide = key_of(highest).half == kUpper;
  Totals totals;
  if (!build_blocks(source, {.wide = wide}, totals)) return false;
  if (totals.count == 0) {
    std::fprintf(stderr, "No messages defined in %s\n", source.name);
    return false;
  }
  describe(header, totals, wide);
  if (Layout(header).block_count() > kMaxBlocks) {
    report_too_many_messages();
    return false;
  }
  const ItemText charset = ascii_item(*source.language, LX_ITEM_CHARSET, *source.glo);
  if (charset[0] == '\0' || !pack_name(charset.data(), header.charset)) {
    std::fprintf(stderr, "Invalid character set name: %s\n", charset.data());
    return false;
  }
  return true;
}

// Writes the header, and zeros for the blocks that the last pass does not write in file order.
bool lay_out(slmsfile& file, const lmsheader& header) {
  Block block = {};
  store<lmsheader>(block.data(), header);
  if (!write_block(file, 1, block.data(), "Unable to write file header block\n")) return false;
  block = {};
  const Layout layout(header);
  for (const Half half : {kLower, kUpper}) {
    for (const Part part : {kMessages, kClasses}) {
      const Section& section = layout.section(half, part);
      if (!section.exists()) continue;
      const WriteFailures& failures = write_failures(part);
      const uint32_t end = part == kMessages ? section.end_block() : section.data_block(0);
      for (uint32_t number = section.master_block; number < end; ++number) {
        const char* failure = number == section.master_block ? failures.master : failures.index;
        if (!write_block(file, number, block.data(), failure)) return false;
      }
    }
  }
  return true;
}

bool write_file(const Source& source, const char* path, const lmsheader& header, bool strict) {
  slmserr error;
  slmsfile file;
  slmscr(&error, &file, path);
  if (error.code != 0) {
    std::fprintf(stderr, "Unable to create binary file %s\n", path);
    return succeeded(error);
  }
  Totals totals;
  const bool written =
      lay_out(file, header) &&
      build_blocks(source, {is_wide(header.format), strict, &header, &file}, totals);
  slmscc(&error, &file);
  return succeeded(error) && written;
}

}  // namespace
}  // namespace tessel::messages

using namespace tessel::messages;

boolean lmsggfx2(const char* name, lmsgopenf open, lmsgreadf read, lmsgclosef close,
                 const char* directory, const char* product, const char* facility, ub4 wide_numbers,
                 ub4 strict, const lxhnd* language, lxglo* glo) {
  if (language == nullptr || glo == nullptr) return false;
  const ItemText abbreviation = ascii_item(*language, LX_ITEM_LANGUAGE_ABBREVIATION, *glo);
  const FileName file_name = {directory, product, facility};
  char path[SLMS_PATH_SIZE];
  if (!succeeded(file_name.build_path(abbreviation.data(), path))) return false;

  const Source source = {name, open, read, close, language, glo};
  lmsheader header;
  std::memset(&header, 0, sizeof header);  // its padding reaches the file too
  if (!plan(source, wide_numbers != 0, header)) return false;
  pack_name(product, header.product);
  pack_name(facility, header.facility);
  pack_name(abbreviation.data(), header.language);
  return write_file(source, path, header, strict != 0);
}

boolean lmsggfx(const char* name, lmsgopenf open, lmsgreadf read, lmsgclosef close,
                const char* directory, const char* product, const char* facility,
                const lxhnd* language, lxglo* glo) {
  return lmsggfx2(name, open, read, close, directory, product, facility, 0, 0, language, glo);
}

boolean lmsggfl2(const char* name, lmsgopenf open, lmsgreadf read, lmsgclosef close,
                 const char* product, const char* facility, ub4 wide_numbers, ub4 strict,
                 const lxhnd* language, lxglo* glo) {
  return lmsggfx2(name, open, read, close, nullptr, product, facility, wide_numbers, strict,
                  language, glo);
}

boolean lmsggfl(const char* name, lmsgopenf open, lmsgreadf read, lmsgclosef close,
                const char* product, const char* facility, const lxhnd* language, lxglo* glo) {
  return lmsggfx2(name, open, read, close, nullptr, product, facility, 0, 0, language, glo);
}
