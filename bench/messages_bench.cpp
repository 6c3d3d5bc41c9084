// Cached lookups against gettext, on the same German texts in the same shuffled order.
#include <libintl.h>

#include <algorithm>
#include <clocale>
#include <map>
#include <random>
#include <stdexcept>

#include "support/compare.h"
#include "support/message_files.h"
#include "support/real_text.h"

namespace tessel::bench {
namespace {

using namespace test;

// A catalogue in gettext's own binary form: a header, two tables of places, and the texts.
std::string gettext_catalogue(const std::map<std::string, std::string>& translations) {
  const auto count = static_cast<uint32_t>(translations.size());
  // The header is seven words, or 28 bytes, and each table entry is two words: a length and an
  // offset. For 100 messages the originals' table is at 28, the translations' at 828 and the texts
  // at 1628. The last two words declare no hash table, so gettext finds originals by binary
  // search.
  std::vector<uint32_t> words = {0x950412DE, 0, count, 28, 28 + 8 * count, 0, 0};
  std::string texts;
  for (const bool is_translation : {false, true}) {
    // That search needs the originals sorted by their bytes, which is the order of the map. Both
    // passes use the same order, so entry n of one table belongs to entry n of the other.
    for (const auto& [original, translation] : translations) {
      const std::string& text = is_translation ? translation : original;
      // The length leaves out the closing zero byte, though the byte itself is written after each
      // text.
      words.push_back(text.size());
      words.push_back(28 + 16 * count + texts.size());
      texts += text + '\0';
    }
  }
  return std::string(reinterpret_cast<const char*>(words.data()), 4 * words.size()) + texts;
}

// Gives one set of translations to both libraries. The folder is declared before the messages that
// are opened from it, so it is destroyed after them.
struct Facility {
  Facility(size_t count, const std::string& target_set)
      : locale("GERMAN_GERMANY." + target_set), domain("d" + std::to_string(count) + target_set) {
    const std::vector<std::string> english = real_phrases("en");
    const std::vector<std::string> german = real_phrases("de");
    // The translation of the empty original is the catalogue's header, where gettext finds the
    // character set to convert from.
    std::map<std::string, std::string> translations = {
        {"", "Content-Type: text/plain; charset=UTF-8\n"}};
    std::string source;
    for (ub4 number = 0; number < count; ++number) {
      // Message 0 takes phrases 500 and 501, message 1 takes 503 and 504. A count of 2000
      // therefore needs at least 6499 German phrases.
      std::string text = german[3 * number + 500] + " " + german[3 * number + 501];
      // Removed before either side receives the text, so both serve the same translation.
      std::erase_if(text, [](char byte) { return byte == '"' || byte == '\\'; });
      // The number keeps originals distinct even where phrases repeat; equal ones would merge in
      // the map.
      originals.push_back(english[3 * number + 500] + " " + std::to_string(number));
      translations[originals.back()] = text;
      source += message_line(number, text);
      order.push_back(number);
    }
    std::shuffle(order.begin(), order.end(), std::mt19937(1));
    folder.compile(source, Locale("GERMAN_GERMANY.AL32UTF8"));
    messages = std::make_unique<Messages>(folder, locale);
    messages->cache_everything();

    folder.write("de/LC_MESSAGES/" + domain + ".mo", gettext_catalogue(translations));
    bindtextdomain(domain.c_str(), folder.path().c_str());
    // Anything but AL32UTF8 is taken as ISO-8859-1, so another target set needs its own case here.
    bind_textdomain_codeset(domain.c_str(), target_set == "AL32UTF8" ? "UTF-8" : "ISO-8859-1");
    // gettext returns the very pointer it was given when it has no translation, so pointers are
    // compared, not texts.
    if (dgettext(domain.c_str(), originals[0].c_str()) == originals[0].c_str()) {
      throw std::runtime_error("gettext does not use its catalogue");
    }
  }

  // Advances before it reads, so the first number is order[1] and order[0] comes after the wrap.
  // Both loops share the position, and the order must not be empty.
  ub4 next() { return order[position = position + 1 == order.size() ? 0 : position + 1]; }

  const Locale locale;
  const std::string domain;
  const MessageFolder folder;
  std::unique_ptr<Messages> messages;
  std::vector<std::string> originals;
  std::vector<ub4> order;
  size_t position = 0;
};

void compare_lookups(const std::string& name, size_t count, const std::string& target_set) {
  // Held for the life of the process. When the vector grows it moves only the owning pointers, so
  // the plain pointer in the closures stays good.
  static std::vector<std::unique_ptr<Facility>> facilities;
  Facility* facility = facilities.emplace_back(new Facility(count, target_set)).get();
  compare(
      name, "gettext", /*target=*/1,
      [=] { return lmsagbf(&facility->messages->handle, facility->next(), nullptr, 0); },
      [=] {
        return dgettext(facility->domain.c_str(), facility->originals[facility->next()].c_str());
      });
}

// Numbered from 0, all of them in the cache.
auto cached_lookup(ub4 count) {
  static const Locale english;
  std::string source;
  for (ub4 number = 0; number < count; ++number)
    source += message_line(number, "cannot read block");
  static std::vector<std::unique_ptr<MessageFolder>> folders;
  const MessageFolder& folder = *folders.emplace_back(new MessageFolder);
  folder.compile(source, english);
  const auto messages = std::make_shared<Messages>(folder, english);
  messages->cache_everything();
  return [=, number = ub4{0}]() mutable {
    // The step shares no factor with 100 or 60,000, so each number comes up once before one
    // repeats.
    number = (number + 7919) % count;
    return lmsagbf(&messages->handle, number, nullptr, 0);
  };
}

}  // namespace

void add_comparisons() {
  // Must precede the lookups, as a Facility throws if its German text is not found. gettext
  // ignores LANGUAGE while the message locale is plain "C", hence the call below.
  setenv("LANGUAGE", "de", 1);
  std::setlocale(LC_MESSAGES, "C.UTF-8");
  compare_lookups("lookup among 100 messages", 100, "AL32UTF8");
  compare_lookups("lookup among 2000 messages", 2000, "AL32UTF8");
  compare_lookups("converted lookup among 100", 100, "ISO-8859-1");
  compare("lookup among 60,000 messages", "among 100", 3, cached_lookup(60'000),
          cached_lookup(100));
}

}  // namespace tessel::bench
