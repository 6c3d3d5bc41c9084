// Everyday calls on the values of a column, under the default locales of eleven countries, each in
// AL32UTF8, in an older set and in AL16UTF16. A call is timed briefly under all of them, and then
// compared where it was slowest: beside itself in English, and beside its peer.
#include <tesselcore/collation.h>
#include <tesselcore/number_text.h>
#include <tesselcore/sort_key.h>
#include <tesselcore/sql.h>
#include <tesselcore/text.h>
#include <unicode/ucasemap.h>
#include <unicode/ucol.h>
#include <unicode/ustring.h>

#include <chrono>
#include <cstring>
#include <ctime>
#include <list>

#include "support/compare.h"
#include "support/datetime_texts.h"
#include "support/numbers.h"
#include "support/patterns.h"
#include "support/peer_pattern.h"
#include "support/real_text.h"

namespace tessel::bench {
namespace {

// values_for stops at this many. Column takes its word from the value at index 25, so a language
// must give at least 26 phrases that the set can hold.
constexpr size_t kValues = 50;
constexpr size_t kRoom = 1000;
constexpr double kEnglishTarget = 2;
constexpr char kDigits[] = "[0-9]+";

// Every call writes to the same two buffers, so the timings include no allocation for results.
// What is in them lasts only until the next call, and two threads must not run these steps at
// once.
char out[kRoom];
char peer_out[kRoom];

const LdiDate kDate = test::stored(LDI_DATE, "2024-07-15");
const std::string kNumber = test::number("-12345.67");

struct Country {
  const char* locale;
  const char* older_set;
  const char* language;
};

constexpr Country kCountries[] = {
    {"AMERICAN_AMERICA", "ISO-8859-1", "en"}, {"GERMAN_GERMANY", "ISO-8859-15", "de"},
    {"FRENCH_FRANCE", "ISO-8859-15", "fr"},   {"SPANISH_SPAIN", "ISO-8859-15", "es"},
    {"POLISH_POLAND", "ISO-8859-2", "pl"},    {"TURKISH_TURKEY", "ISO-8859-9", "tr"},
    {"RUSSIAN_RUSSIA", "KOI8-R", "ru"},       {"ARABIC_EGYPT", "ISO-8859-6", "ar"},
    {"THAI_THAILAND", "TIS-620", "th"},       {"JAPANESE_JAPAN", "SHIFT-JIS", "ja"},
    {"SIMPLIFIED CHINESE_CHINA", "GBK", "zh"}};

// A column, and what our calls on it need.
struct Column {
  Column(const std::string& name, const std::vector<std::string>& utf8_values)
      : locale(name),
        handle(locale.handle()),
        glo(locale.glo()),
        digits(locale, kDigits),
        date_model(locale.for_printing("DD MONTH YYYY")) {
    for (const std::string& value : utf8_values) values.push_back(locale.encode(value));
    const std::string& value = utf8_values[kValues / 2];
    // Cut while the text is still in UTF-8, where a blank is one byte; in AL16UTF16 it takes two.
    // values_for put a blank before the number, so there is one to find: "good morning 12" gives
    // "good".
    word = locale.encode(value.substr(0, value.find(' ')));
    word_anywhere = locale.encode("%") + word + locale.encode("%");
    const std::string model = locale.encode("FM999G999D00");
    lnxpflg(model.data(), model.size(), &number_model, handle, glo);
    ub4 length = 0;
    LdiDateToString(handle, glo, &kDate, 0, date_model.data(), out, kRoom, &length, nullptr,
                    nullptr, nullptr);
    // Copied at once, as other calls use the buffer again. TO_DATE later reads this text with the
    // model that printed it, so each locale is given a date that it wrote itself.
    date.assign(out, length);
  }

  // Must stay the first member: handle, glo, digits and date_model are initialised from it, and
  // members are initialised in the order of their declaration.
  const test::DateTimeTexts locale;
  lxhnd* const handle;
  lxglo* const glo;
  test::Pattern digits;
  const test::Model date_model;
  lnxfmt number_model;
  std::vector<std::string> values;
  std::string word;  // of a value
  std::string word_anywhere;
  std::string date;
};

// The same for the peers, in UTF-8.
struct PeerColumn {
  PeerColumn(const char* language, const Column& utf8) : values(utf8.values), word(utf8.word) {
    UErrorCode error = U_ZERO_ERROR;
    case_map = ucasemap_open(language, 0, &error);
    collator = ucol_open(language, &error);
  }

  // References into the English column, not copies. That column must outlive this one and stay
  // where it is.
  const std::vector<std::string>& values;
  const std::string& word;
  const PeerPattern digits{kDigits};
  UCaseMap* case_map;
  UCollator* collator;
};

// Phrases with a number, of characters that the set has.
std::vector<std::string> values_for(const std::string& locale_name, const char* language) {
  const test::Locale locale(locale_name);
  std::vector<std::string> values;
  for (const std::string& phrase : test::real_phrases(language)) {
    // Gives every value a blank and some digits, which the word of a column and the pattern [0-9]+
    // rely on. The number is the length in bytes of UTF-8, so "año" becomes "año 4".
    const std::string value = phrase + " " + std::to_string(phrase.size());
    // A character that the set lacks does not survive the way there and back, so its phrase is
    // left out.
    if (locale.decode(locale.encode(value)) == value) values.push_back(value);
    if (values.size() == kValues) break;
  }
  return values;
}

struct Settings {
  // The members are built in the order of their declaration, and each needs an earlier one: ours
  // the name, english the sort of ours, peer the values of english. The English column gets the
  // phrases chosen for our set, so both hold the same text and only the settings differ.
  Settings(const Country& country, const std::string& charset)
      : name(std::string(country.locale) + "." + charset),
        ours(name, values_for(name, country.language)),
        // With the same kind of order: in binary, or by a sort for one language.
        english(ours.handle->sort_slot == 0 ? "AMERICAN_AMERICA.AL32UTF8"
                                            : "ENGLISH_UNITED KINGDOM.AL32UTF8",
                values_for(name, country.language)),
        peer(country.language, english) {}

  const std::string name;
  Column ours;
  Column english;
  PeerColumn peer;
};

// The first call builds 33 settings, 11 countries by 3 sets, and later calls return the same list.
// A list leaves its elements in place as it grows; peers and steps keep references to them, which
// a growing vector would break.
std::list<Settings>& all_settings() {
  static std::list<Settings> all;
  if (!all.empty()) return all;
  for (const Country& country : kCountries) {
    for (const char* charset : {"AL32UTF8", country.older_set, "AL16UTF16"}) {
      all.emplace_back(country, charset);
    }
  }
  return all;
}

using Step = std::function<void()>;

template <typename AnyColumn, typename Call>
Step over(AnyColumn& column, Call call) {
  // Holds the column by reference, so the column must outlive the step, as those of all_settings
  // do. One step makes the call once for each value, even where the call ignores the value, as
  // those for numbers and dates do.
  return [&column, call] {
    for (const std::string& value : column.values) benchmark::DoNotOptimize(call(column, value));
  };
}

double brief_time(const Step& step) {
  constexpr int kTurns = 8;
  constexpr int kStepsATurn = 4;
  auto best = std::chrono::steady_clock::duration::max();
  for (int turn = 0; turn < kTurns; ++turn) {
    const auto begun = std::chrono::steady_clock::now();
    for (int count = 0; count < kStepsATurn; ++count) step();
    best = std::min(best, std::chrono::steady_clock::now() - begun);
  }
  // In ticks of the clock, for four steps together. The caller only divides two such results, so
  // the unit does not matter. The shortest of eight turns is the one least disturbed by other
  // work.
  return static_cast<double>(best.count());
}

struct Pair {
  std::string settings;
  Step ours;
  Step peer;
  double ratio = 0;
};

template <typename Ours, typename Peer>
void compare_everywhere(const std::string& operation, const std::string& peer_name, double target,
                        Ours ours, Peer peer) {
  Pair beside_english;
  Pair beside_peer;
  // Our step is timed once per settings and divided by both rivals: 600 ticks against 200 in
  // English and 400 for the peer give 3 and 1.5. Each kind of rival keeps its own worst settings,
  // so the two comparisons shown at the end may come from different locales.
  for (Settings& settings : all_settings()) {
    const Step step = over(settings.ours, ours);
    const double time = brief_time(step);
    const auto consider = [&](const Step& other, Pair& worst) {
      const double ratio = time / brief_time(other);
      if (ratio > worst.ratio) worst = {settings.name, step, other, ratio};
    };
    consider(over(settings.english, ours), beside_english);
    consider(over(settings.peer, peer), beside_peer);
  }
  const auto show = [&](const Pair& worst, const std::string& name, double goal) {
    compare(operation + ", " + worst.settings, name, goal, worst.ours, worst.peer);
  };
  show(beside_english, "in English", kEnglishTarget);
  show(beside_peer, peer_name, target);
}

void compare_case() {
  const auto upper_by_peer = [](const PeerColumn& column, const std::string& value) {
    UErrorCode error = U_ZERO_ERROR;
    return ucasemap_utf8ToUpper(column.case_map, peer_out, kRoom, value.data(), value.size(),
                                &error);
  };
  compare_everywhere(
      "UPPER", "ucasemap", 1.5,
      [](const Column& column, const std::string& value) {
        return lxkToUL(out, kRoom, value.data(), value.size(), LX_CASE_UPPER, nullptr,
                       column.handle, column.glo);
      },
      upper_by_peer);
  compare_everywhere(
      "NLS_UPPER", "ucasemap", 1.5,
      [](const Column& column, const std::string& value) {
        return lxsCnvCase(out, kRoom, value.data(), value.size(), LX_CASE_UPPER | LX_TEXT_RAW,
                          column.handle, column.glo);
      },
      upper_by_peer);
}

// The offset `count` characters after `start`, or the end.
size_t advance(const std::string& text, size_t start, int count) {
  const auto is_inside_character = [&] {
    // In UTF-8 the bytes after the first of a character have the form 10xxxxxx, which the mask
    // 0xC0 picks out. The size is tested first, so nothing is read past the end.
    return start < text.size() && (text[start] & 0xC0) == 0x80;
  };
  for (; count > 0 && start < text.size(); --count) {
    // Takes at least one byte, then the rest of the character. From offset 0 of "é1", which is
    // three bytes, one turn leads to 2.
    do ++start;
    while (is_inside_character());
  }
  return start;
}

void compare_characters() {
  compare_everywhere(
      "LENGTH", "a loop", 2,
      [](const Column& column, const std::string& value) {
        return lxsCntChar(value.data(), value.size(), LX_TEXT_RAW, column.handle, column.glo);
      },
      [](const PeerColumn&, const std::string& value) {
        size_t count = 0;
        for (size_t at = 0; at < value.size(); ++count) at = advance(value, at, 1);
        return count;
      });
  compare_everywhere(
      "SUBSTR", "a loop", 2,
      [](const Column& column, const std::string& value) {
        size_t written = 0;
        return lxkSubstr(&written, out, kRoom, value.data(), value.size(), 4, 8, 0, nullptr,
                         column.handle, column.glo);
      },
      [](const PeerColumn&, const std::string& value) {
        // The positions of SUBSTR count from 1, so character 4 is reached by skipping three. In a
        // value of three characters or fewer both offsets stop at the end, and nothing is copied.
        const size_t start = advance(value, 0, 3);
        const size_t end = advance(value, start, 8);
        return std::memcpy(peer_out, value.data() + start, end - start);
      });
  compare_everywhere(
      "LPAD", "a loop", 2,
      [](const Column& column, const std::string& value) {
        return lxkPad(out, kRoom, value.data(), value.size(), nullptr, 0, 40, LXK_PAD_LEFT, nullptr,
                      column.handle, column.glo);
      },
      [](const PeerColumn&, const std::string& value) {
        size_t count = 0;
        for (size_t at = 0; at < value.size(); ++count) at = advance(value, at, 1);
        // The test keeps the unsigned difference from wrapping round: 30 characters need 10
        // blanks, 45 need none.
        const size_t missing = count < 40 ? 40 - count : 0;
        std::memset(peer_out, ' ', missing);
        return std::memcpy(peer_out + missing, value.data(), value.size());
      });
}

void compare_searches() {
  // A plain search for bytes is enough in UTF-8, where the bytes of one character never occur
  // inside another. It answers the same question as LIKE with a percent sign at each end, and
  // gives the place for INSTR.
  const auto find_word = [](const PeerColumn& column, const std::string& value) {
    return memmem(value.data(), value.size(), column.word.data(), column.word.size());
  };
  compare_everywhere(
      "LIKE '%word%'", "memmem", 2,
      [](const Column& column, const std::string& value) {
        const std::string& pattern = column.word_anywhere;
        return lxkLike(value.data(), value.size(), pattern.data(), pattern.size(), nullptr, 0, 0, 0,
                       0, 0, nullptr, 0, nullptr, column.handle, column.glo);
      },
      find_word);
  compare_everywhere(
      "INSTR", "memmem", 2,
      [](const Column& column, const std::string& value) {
        return lxkInstr(value.data(), value.size(), column.word.data(), column.word.size(), 1, 1, 0,
                        column.handle, column.glo);
      },
      find_word);
  // Stands beside both calls, though REGEXP_SUBSTR also hands back what it found. Each value has
  // at least the number that values_for added, so there is always something to find.
  const auto find_digits = [](const PeerColumn& column, const std::string& value) {
    return column.digits.finds(value);
  };
  compare_everywhere(
      "REGEXP_LIKE [0-9]+", "PCRE2", 4,
      [](Column& column, const std::string& value) {
        return lxkRegexpLike(column.digits.get(), value.data(), value.size(), column.handle,
                             column.glo);
      },
      find_digits);
  compare_everywhere(
      "REGEXP_SUBSTR [0-9]+", "PCRE2", 4,
      [](Column& column, const std::string& value) {
        ub1* found = nullptr;
        return lxkRegexpSubstrNSub(column.digits.get(), &found, 0, value.data(), value.size(), 1, 1,
                                   0, column.handle, column.glo);
      },
      find_digits);
}

void compare_orders() {
  compare_everywhere(
      "comparison", "ucol_strcollUTF8", 1,
      [](const Column& column, const std::string& value) {
        return lxsCmpStr(value.data(), value.size(), column.word.data(), column.word.size(), 0,
                         column.handle, column.glo);
      },
      [](const PeerColumn& column, const std::string& value) {
        UErrorCode error = U_ZERO_ERROR;
        return ucol_strcollUTF8(column.collator, value.data(), value.size(), column.word.data(),
                                column.word.size(), &error);
      });
  compare_everywhere(
      "sort key", "ucol_getSortKey", 1,
      [](const Column& column, const std::string& value) {
        return lxsStrCol(out, kRoom, value.data(), value.size(), LX_KEY_FULL, column.handle,
                         column.glo);
      },
      [](const PeerColumn& column, const std::string& value) {
        UErrorCode error = U_ZERO_ERROR;
        char16_t units[kRoom];
        int32_t length = 0;
        // ucol_getSortKey takes UTF-16, so this conversion is part of the peer's time. Both limits
        // are kRoom, here in units of 16 bits and below in bytes.
        u_strFromUTF8(units, kRoom, &length, value.data(), value.size(), &error);
        return ucol_getSortKey(column.collator, units, length, reinterpret_cast<uint8_t*>(peer_out),
                               kRoom);
      });
}

void compare_numbers_and_dates() {
  compare_everywhere(
      "TO_CHAR of a number", "snprintf", 1,
      [](const Column& column, const std::string&) {
        return lnxnftg(test::bytes_of(kNumber), kNumber.size(), &column.number_model, out,
                       column.handle, column.glo);
      },
      [](const PeerColumn&, const std::string&) {
        return std::snprintf(peer_out, kRoom, "%.2f", -12345.67);
      });
  compare_everywhere(
      "TO_CHAR of a date", "strftime", 3,
      [](const Column& column, const std::string&) {
        ub4 length = 0;
        return LdiDateToString(column.handle, column.glo, &kDate, 0, column.date_model.data(), out,
                               kRoom, &length, nullptr, nullptr, nullptr);
      },
      [](const PeerColumn&, const std::string&) {
        // tm_mon counts from 0 and tm_year from 1900, so 6 and 124 stand for July 2024, the month
        // of kDate.
        const std::tm time{.tm_mday = 15, .tm_mon = 6, .tm_year = 124};
        return std::strftime(peer_out, kRoom, "%d %B %Y", &time);
      });
  compare_everywhere(
      "TO_DATE", "strptime", 2,
      [](const Column& column, const std::string&) {
        LdiDate value;
        return LdiDateFromString(column.handle, column.glo, 0, column.date.data(),
                                 column.date.size(), column.date_model.data(), LDI_DATE, nullptr,
                                 &kDate, &value, nullptr, nullptr);
      },
      [](const PeerColumn&, const std::string&) {
        // strptime need not touch fields that the format does not name, so all are zeroed first.
        std::tm time{};
        return strptime("15 July 2024", "%d %B %Y", &time);
      });
}

}  // namespace

void add_comparisons() {
  compare_case();
  compare_characters();
  compare_searches();
  compare_orders();
  compare_numbers_and_dates();
}

}  // namespace tessel::bench
