// Numbers in English words. They are put together in US7ASCII and converted once.
#include <tesselcore/text_numeral.h>

#include "base/byte_writer.h"
#include "locale/format/charset.h"
#include "locale/handle/texts.h"
#include "locale/objects.h"

using namespace tessel;

namespace {

// Spells numbers and years in English words and finds the suffix of an ordinal such as "21st". A
// Speller collects the words in its own buffer: one or more calls of add_number, then a single
// finish, which returns a view that lives only as long as the Speller. The view goes to deliver,
// which copies or converts it to the caller's buffer and returns the end of what was written, or
// null if it does not fit.
struct Word {
  std::string_view cardinal;
  std::string_view ordinal;
};

// clang-format off
constexpr Word kBelowTwenty[] = {
    {"zero", "zeroeth"},        {"one", "first"},             {"two", "second"},
    {"three", "third"},         {"four", "fourth"},           {"five", "fifth"},
    {"six", "sixth"},           {"seven", "seventh"},         {"eight", "eighth"},
    {"nine", "ninth"},          {"ten", "tenth"},             {"eleven", "eleventh"},
    {"twelve", "twelfth"},      {"thirteen", "thirteenth"},   {"fourteen", "fourteenth"},
    {"fifteen", "fifteenth"},   {"sixteen", "sixteenth"},     {"seventeen", "seventeenth"},
    {"eighteen", "eighteenth"}, {"nineteen", "nineteenth"}};
constexpr Word kTensFromTwenty[] = {
    {"twenty", "twentieth"},    {"thirty", "thirtieth"},      {"forty", "fortieth"},
    {"fifty", "fiftieth"},      {"sixty", "sixtieth"},        {"seventy", "seventieth"},
    {"eighty", "eightieth"},    {"ninety", "ninetieth"}};
// clang-format on
constexpr Word kHundred = {"hundred", "hundredth"};
constexpr Word kThousand = {"thousand", "thousandth"};
constexpr Word kMillion = {"million", "millionth"};

// Millions are the highest group that has a name. Below this limit each group stays under 1000,
// which keeps the index of its hundreds digit within kBelowTwenty.
constexpr ub4 kFirstUnspellable = 1'000'000'000;

// The last word is held back, since only it can be an ordinal.
class Speller {
 public:
  void add_number(ub4 number) {
    // Zero needs its own word, because add_group writes nothing for an empty group.
    if (number == 0) return add(kBelowTwenty[0]);
    add_group(number / 1'000'000, &kMillion);
    add_group(number / 1000 % 1000, &kThousand);
    add_group(number % 1000, nullptr);
  }

  std::string_view finish(bool ordinal) {
    // Writes the word held back by add, so at least one number must have been added. For 21 the
    // text so far is "twenty-", and "first" or "one" completes it.
    text_.append(ordinal ? last_->ordinal : last_->cardinal);
    return text_.text();
  }

 private:
  // Writes the previous word as a cardinal, then the separator that belongs before the new one.
  // Only the address of the new word is kept, so it must outlive the Speller, as the constant
  // tables do.
  void add(const Word& word, char separator = ' ') {
    if (last_ != nullptr) {
      text_.append(last_->cardinal);
      text_.put(separator);
    }
    last_ = &word;
  }

  void add_group(ub4 group, const Word* name) {
    if (group == 0) return;
    if (group >= 100) {
      add(kBelowTwenty[group / 100]);
      add(kHundred);
    }
    const ub4 rest = group % 100;
    // 45 gives "forty" and a hyphenated "five", 40 just "forty". Below twenty one word is enough.
    if (rest >= 20) {
      add(kTensFromTwenty[rest / 10 - 2]);
      if (rest % 10 != 0) add(kBelowTwenty[rest % 10], '-');
    } else if (rest != 0) {
      add(kBelowTwenty[rest]);
    }
    if (name != nullptr) add(*name);
  }

  char buffer_[160];  // 777,777,777 with two more digits of a year takes 115
  // Writes into buffer_ of the same object, so a copied Speller would not have a writer of its own
  // buffer.
  ByteWriter text_{buffer_, sizeof buffer_};
  const Word* last_ = nullptr;
};

// Returns the end of the text in the output, or null when it does not fit.
ub1* deliver(std::string_view words, bool convert, void* out, int64_t size, const lxhnd& handle,
             lxglo& glo) {
  // Compared as signed, so a negative size is refused too. An exact fit passes, as no terminator
  // is added.
  if (static_cast<int64_t>(words.size()) > size) return nullptr;
  const lxdcs* set = convert ? locale::charset_of(handle, glo) : nullptr;
  if (set == nullptr || set->lxdcsid == LX_CHARSET_US7ASCII) {
    copy_bytes(out, byte_span(words));
    return static_cast<ub1*>(out) + words.size();
  }
  const lxdcs* ascii = locale::ascii_charset(glo);
  const size_t written =
      locale::convert_at_any_address(out, set, size, words.data(), ascii, words.size(), glo);
  // The converted text can be longer than the words, as in UTF-16, so the first size test does not
  // settle it and the status has to be asked.
  return locale::status(glo) == LX_STATUS_OUTPUT_TOO_SMALL ? nullptr
                                                           : static_cast<ub1*>(out) + written;
}

}  // namespace

ub1* lxspln(const lxhnd* handle, ub4 number, void* out, ub4 size, ub4 flags, lxglo* glo) {
  if (number >= kFirstUnspellable) return nullptr;
  Speller speller;
  speller.add_number(number);
  return deliver(speller.finish((flags & LX_SPELL_ORDINAL) != 0), (flags & LX_SPELL_ASCII) == 0,
                 out, size, *handle, *glo);
}

ub1* lxsply(const lxhnd* handle, ub4 year, void* out, sb4 size, lxglo* glo) {
  if (year >= kFirstUnspellable) return nullptr;
  Speller speller;
  // 1984 is read as 19 and 84, "nineteen eighty-four". 1905 and 2000 have less than 10 in the last
  // two digits and are spelled as plain numbers: "one thousand nine hundred five". The same
  // Speller takes both halves, which puts the space between them.
  const bool by_halves = year >= 100 && year % 100 >= 10;
  if (by_halves) speller.add_number(year / 100);
  speller.add_number(by_halves ? year % 100 : year);
  return deliver(speller.finish(/*ordinal=*/false), /*convert=*/true, out, size, *handle, *glo);
}

ub1* lxsplth(const lxhnd* handle, ub4 number, void* out, sb4 size, lxglo* glo) {
  const std::string_view ordinal =
      kBelowTwenty[number % 100 < 20 ? number % 100 : number % 10].ordinal;
  const std::string_view suffix = ordinal.substr(ordinal.size() - 2);
  // Any number but 0 needs room for at least one byte more than the suffix, so a size of 2 is
  // refused. For 0 only the tests in deliver apply.
  if (number != 0 && size <= static_cast<sb4>(suffix.size())) return nullptr;
  return deliver(suffix, /*convert=*/true, out, size, *handle, *glo);
}
