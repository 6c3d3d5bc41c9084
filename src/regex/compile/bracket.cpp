// Takes the text of a bracket expression apart into list entries.
#include <tesselcore/collation_match.h>
#include <tesselcore/text_case.h>

#include "locale/collation_id.h"
#include "regex/compile/passes.h"
#include "regex/folded_order.h"
#include "regex/program.h"

namespace tessel::regex {
namespace {

// In the order of their kinds, from LXREG_ENTRY_ALNUM.
constexpr std::string_view kClassNames[] = {"alnum", "alpha", "blank", "cntrl", "digit", "graph",
                                            "lower", "print", "punct", "space", "upper", "xdigit"};

// The length of [=x=]. A shorter bracket text has no inner brackets.
constexpr size_t kShortestInnerBracket = 5;

// One character, or the content of an inner bracket.
struct Item {
  Symbols text;
  char delimiter = '\0';  // of the inner bracket
};

// Works through the members from the front. `rest_` is what is still unread; next_item() shortens
// it, and each turn of write_all() adds one entry to `out_`. The first error ends the work, and
// the entries written before it stay in `out_`.
class ListWriter {
 public:
  ListWriter(const Lexer& lexer, Symbols members, size_t bracket_bytes, ByteWriter& out)
      : lexer_(lexer),
        rest_(members),
        has_inner_brackets_(bracket_bytes >= kShortestInnerBracket),
        out_(out) {}

  sb4 write_all() {
    sb4 error = 0;
    while (error == 0 && !rest_.empty()) {
      const Item item = next_item();
      if (item.delimiter == ':') {
        error = write_class(item.text);
      } else if (item.delimiter == '\0' && rest_.size() > 1 && rest_[0].ascii == '-') {
        // A hyphen makes a range only with something behind it. In a-z the item is a and the rest
        // is -z, so the hyphen is dropped and z becomes the upper end. In a- the rest is the
        // hyphen alone, which the next turn writes as a member.
        rest_ = rest_.subspan(1);
        error = write_range(item, next_item());
      } else {
        error = write_element(item);
      }
    }
    return error;
  }

 private:
  // `rest_` must not be empty; write_all() sees to that before both of its calls.
  Item next_item() {
    const Symbols text = rest_;
    const char delimiter = text.size() > 1 && text[0].ascii == '[' ? text[1].ascii : '\0';
    if (has_inner_brackets_ && (delimiter == ':' || delimiter == '=' || delimiter == '.')) {
      // For [:alpha:] the search starts at the first a and stops at index 7, where the colon and
      // bracket close it; the text is the 5 symbols from index 2. The content may be empty, as in
      // [::].
      for (size_t end = 2; end + 1 < text.size(); ++end) {
        if (text[end].ascii != delimiter || text[end + 1].ascii != ']') continue;
        rest_ = text.subspan(end + 2);
        return {text.subspan(2, end - 2), delimiter};
      }
    }
    // Also reached when an inner bracket is never closed: its opening bracket is then an ordinary
    // character, and what follows is read one symbol at a time.
    rest_ = text.subspan(1);
    return {text.first(1)};
  }

  sb4 write_class(Symbols name) {
    const auto same = [](Symbol symbol, char letter) { return symbol.ascii == letter; };
    for (size_t index = 0; index < std::size(kClassNames); ++index) {
      const std::string_view known = kClassNames[index];
      // Both ends are given for both texts, so the lengths must agree too: neither alp nor an
      // empty name matches alpha.
      if (!std::equal(name.begin(), name.end(), known.begin(), known.end(), same)) continue;
      write_entry(LXREG_ENTRY_ALNUM + index);
      return 0;
    }
    return LXREG_ERROR_CLASS_NAME;
  }

  sb4 write_element(Item item) {
    if (const sb4 error = check_element(item)) return error;
    // The narrowed text may lie in this buffer, which therefore has to last until the entry is
    // written.
    Lexer::Bytes bytes;
    write_entry(item.delimiter == '=' ? LXREG_ENTRY_EQUIVALENCE : LXREG_ENTRY_CHARACTER,
                lexer_.narrow(item.text, bytes));
    return 0;
  }

  sb4 write_range(Item first, Item last) {
    // Only the upper end can be a class here, as in a-[:digit:]. The lower end has no delimiter,
    // which means it is a single character and needs no check either.
    if (last.delimiter == ':') return LXREG_ERROR_RANGE;
    if (const sb4 error = check_element(last)) return error;
    Lexer::Bytes low_bytes;
    Lexer::Bytes high_bytes;
    const ByteSpan low = lexer_.narrow(first.text, low_bytes);
    const ByteSpan high = lexer_.narrow(last.text, high_bytes);
    // Equal ends are allowed, so a-a is a range of one; c-a is refused in binary order.
    if (sorts_after(low, high)) return LXREG_ERROR_RANGE;
    write_entry(LXREG_ENTRY_RANGE, low, high);
    return 0;
  }

  bool sorts_after(ByteSpan low, ByteSpan high) const {
    const Charset& charset = lexer_.charset();
    const lxhnd& handle = lexer_.handle();
    // Shift-sensitive sets must be dealt with here, because binary_rank() further down works only
    // for sets without shift bytes.
    if (handle.sort_slot != 0 || charset.is_shift_sensitive()) {
      return lxsCmpStr(low.data(), low.size(), high.data(), high.size(), LX_TEXT_RAW, &handle,
                       &lexer_.glo()) > 0;
    }
    // As the matcher orders them.
    const lxcollid collation = locale::own_collation(handle);
    if (!locale::is_insensitive(collation)) {
      return binary_rank(charset, low) > binary_rank(charset, high);
    }
    // Ignoring case alone needs no folder. The other insensitive collations also compare by base
    // letters, for which one is built.
    if ((collation & LX_COLL_STRENGTH_MASK) == LX_COLL_CASE_INSENSITIVE) {
      return !are_in_folded_order(charset, nullptr, low, high);
    }
    const Folder base_letters(LX_CASE_BASE_LETTERS, charset, handle, collation, lexer_.glo());
    return !are_in_folded_order(charset, &base_letters, low, high);
  }

  // Several characters must be one collation element of the handle's sort.
  sb4 check_element(Item item) const {
    // A single character is accepted in any kind of inner bracket, without asking the sort. An
    // empty one goes on, stores no units and ends as an error.
    if (item.text.size() == 1) return 0;
    // Room for two units from each byte of the longest pattern. The units of all the symbols are
    // laid end to end, and `count` is where the next ones go.
    lxuchar units[2 * LXREG_MAX_PATTERN_BYTES];
    size_t count = 0;
    for (const Symbol symbol : item.text) {
      count += store_units(lexer_.charset().to_unicode(lexer_.character_of(symbol)), units + count);
    }
    const lxsortobj* sort = locale::sort_of(lexer_.handle(), lexer_.glo());
    if (count != 0 && sort != nullptr &&
        lxpIsACollationElement(&lexer_.handle(), sort, units, count, &lexer_.glo())) {
      return 0;
    }
    // Only an inner bracket can hold several characters or none, and classes are not checked here,
    // so the delimiter is either = or a full stop.
    return item.delimiter == '=' ? LXREG_ERROR_EQUIVALENCE_CLASS : LXREG_ERROR_COLLATING_ELEMENT;
  }

  void write_entry(uint8_t kind, ByteSpan first = {}, ByteSpan second = {}) {
    // A class passes no text, so both of its lengths are 0.
    const ListEntry entry{kind, 0, static_cast<uint16_t>(first.size()),
                          static_cast<uint16_t>(second.size())};
    // The head is written to head_size() and no further, since that is where lxregserglstar1()
    // looks for the first text.
    out_.append(byte_span(&entry, entry.head_size()));
    out_.append(first);
    out_.append(second);
  }

  const Lexer& lexer_;
  Symbols rest_;
  const bool has_inner_brackets_;
  ByteWriter& out_;
};

}  // namespace

sb4 write_list_entries(const Lexer& lexer, Symbols members, size_t bracket_bytes, ByteWriter& out) {
  return ListWriter(lexer, members, bracket_bytes, out).write_all();
}

}  // namespace tessel::regex
