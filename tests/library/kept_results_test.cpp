// What the library keeps from one call for the next must depend on nothing but its key. So a
// session that has seen many settings answers as one that has seen none.
#include <gtest/gtest.h>
#include <tesselcore/datetime_text.h>
#include <tesselcore/number_text.h>
#include <tesselcore/sql.h>

#include <random>

#include "support/dates.h"
#include "support/numbers.h"
#include "support/zones.h"

namespace tessel::test {
namespace {

struct Setting {
  ub4 item;
  std::vector<std::string> values;
};

// In the order in which they are made: a language or a territory brings along values for others.
const std::vector<Setting> kSettings = {
    {LX_ITEM_CHARSET, {"AL32UTF8", "ISO-8859-9", "SHIFT-JIS", "UTF8"}},
    {LX_ITEM_LANGUAGE, {"AMERICAN", "TURKISH", "GERMAN", "JAPANESE"}},
    {LX_ITEM_TERRITORY, {"AMERICA", "GERMANY", "TURKEY", "JAPAN"}},
    {LX_ITEM_DATE_LANGUAGE, {"AMERICAN", "TURKISH", "GERMAN", "GREEK", "JAPANESE"}},
    {LX_ITEM_SORT, {"BINARY", "TURKISH", "GERMAN", "GERMAN_CI", "SPANISH_TRADITIONAL", "DANISH"}},
    {LX_ITEM_CALENDAR, {"GREGORIAN", "JAPANESE IMPERIAL", "THAI BUDDHA", "ROC OFFICIAL"}},
    {LX_ITEM_NUMERIC_CHARACTERS, {".,", ",.", ":."}},
    {LX_ITEM_CURRENCY, {"$", "kr"}},
    {LX_ITEM_DATE_FORMAT, {"DL", "DS", "DD MONTH YYYY", "Dy DD-Mon-RR AD", "E YY MM DD"}},
    {LX_ITEM_TIMESTAMP_FORMAT, {"DL TS", "DS HH24:MI:SSXFF", "DAY DD MON YYYY HH:MI AM"}}};

using Choice = std::vector<size_t>;  // an index for each setting

class Session : public DateContext {
 public:
  explicit Session(ObjectList list) : DateContext("AMERICAN_AMERICA.AL32UTF8", {}, list) {
    LdiInitDef(handle(), glo(), &defaults_);
    LdiInitDefU(handle(), &defaults_in_units_);
  }
  ~Session() { ldxx_parse_context_term(&names_); }

  void choose(const Choice& choice) {
    for (size_t at = 0; at < choice.size(); ++at) {
      set(kSettings[at].item, kSettings[at].values[choice[at]]);
    }
  }

  std::vector<std::string> answers(const ldxdate& date) {
    std::vector<std::string> all;
    // The first model is the default one.
    for (const char* model : {"", "MONTH", "Month", "MON", "DAY", "DY AD AM", "DL", "DS"}) {
      all.push_back(print(date, model));
      const std::string text = all.back();
      all.push_back(parse(text, model));
      EXPECT_EQ(parse_by_names(text, model), all.back()) << text;
    }
    all.push_back(printed_in_units(date));
    all.push_back(timestamp_in_units());  // first, as the other takes note of changed formats
    all.push_back(timestamp(""));
    all.push_back(amount());
    for (const char* word : {"i", "ss", "l", "a", "e"}) all.push_back(matches_of(word));
    return all;
  }

  // By the names of the first language, which must not be taken for those of another.
  std::string parse_by_names(const std::string& text, const char* model) {
    const Model compiled = for_parsing(model);
    const std::string input = encode(text);
    ub1 path = 0;
    return date_from([&](ldxdate* date) {
      ldxstd1(context(), names_, date, &reference, input.data(), input.size(),
              *model ? compiled.data() : nullptr, &path);
    });
  }

  // By an empty model: the default one.
  std::string timestamp(const std::string& model) {
    const std::string format = encode(model);
    LdiFmt compiled[LDI_MODEL_SIZE];
    ub4 length = 0;
    EXPECT_EQ(LdiParseForOutput(handle(), glo(), format.data(), format.size(), compiled,
                                sizeof compiled, &length),
              0);
    char text[400];
    const ub4 status =
        LdiDateToString(handle(), glo(), &time_, 3, model.empty() ? nullptr : compiled, text,
                        sizeof text, &length, &zone_, &defaults_, installed_zones());
    return status != 0 ? error_text(status) : std::string(text, length);
  }

 private:
  std::string printed_in_units(const ldxdate& date) {
    lxuchar units[200];
    ub4 length = 0;
    const int error =
        error_of([&] { length = ldxdtsu(context(), units, std::size(units), &date, nullptr); });
    return error != 0 ? error_text(error)
                      : std::string(reinterpret_cast<char*>(units), length * sizeof *units);
  }

  std::string timestamp_in_units() {
    lxuchar units[400];
    ub4 length = 0;
    const ub4 status = LdiDateToStringU(handle(), &time_, 3, nullptr, units, std::size(units),
                                        &length, &zone_, &defaults_in_units_, installed_zones());
    return status != 0 ? error_text(status)
                       : std::string(reinterpret_cast<char*>(units), length * sizeof *units);
  }

  std::string amount() {
    static const std::string value = number("1234.5");
    char text[4 * LNX_FORMAT_MAX_WIDTH];
    const std::string model = encode("L9G999D99");
    const int length = lnxnfng(bytes_of(value), value.size(), model.c_str(), text, handle(), glo());
    return {text, static_cast<size_t>(length)};
  }

  // Where the word is found under the session's sort.
  std::string matches_of(const char* word) {
    const std::string text = encode("STRASSE straße İIıi llama Aalborg É");
    const std::string search = encode(word);
    std::string places;
    for (ub8 occurrence = 1; occurrence < 5; ++occurrence) {
      places += std::to_string(lxkInstr2(text.data(), text.size(), search.data(), search.size(), 1,
                                         occurrence, 0, handle(), LX_COLL_USING_NLS_SORT, glo())) +
                " ";
    }
    return places;
  }

  const LdiDate time_ = datetime_of("TS 2024-07-09 15:06:07.25");
  const LdiTZInter zone_ = zone_of("+00:00");

  ldxx_parse_context* names_ = ldxx_parse_context_init(context());
  LdiDefFmts defaults_;
  LdiDefFmts defaults_in_units_;
};

std::string described(const Choice& choice) {
  std::string text;
  for (size_t at = 0; at < choice.size(); ++at) text += kSettings[at].values[choice[at]] + "; ";
  return text;
}

TEST(KeptResults, DependOnTheirKeysOnly) {
  Session session(ObjectList::kShared);
  std::mt19937 random(1);
  const auto pick = [&](size_t count) { return random() % count; };
  Choice choice(kSettings.size());
  for (int step = 0; step < 2000 && !HasFailure(); ++step) {
    // One change at a time: a key that lacks it would give what was kept before.
    const size_t changed = pick(choice.size());
    choice[changed] = pick(kSettings[changed].values.size());
    session.choose(choice);
    Session fresh(ObjectList::kFresh);
    fresh.choose(choice);
    const ldxdate date = {2024, static_cast<sb1>(1 + pick(12)), static_cast<sb1>(1 + pick(28)), 14};
    EXPECT_EQ(session.answers(date), fresh.answers(date)) << step << ": " << described(choice);
    EXPECT_EQ(session.timestamp(""), session.timestamp(kSettings.back().values[choice.back()]))
        << described(choice);
  }
}

}  // namespace
}  // namespace tessel::test
