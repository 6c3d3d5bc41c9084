// Conversion of 256 KB of real text against iconv and ICU.
#include <iconv.h>
#include <tesselcore/convert.h>
#include <unicode/ucnv.h>
#include <unicode/ustring.h>

#include <memory>

#include "support/compare.h"
#include "support/conversion.h"
#include "support/growth.h"
#include "support/real_text.h"

namespace tessel::bench {
namespace {

// The id selects the set in our calls, the name in those of the peers.
struct Set {
  ub2 id;
  const char* name;  // as iconv and ICU know it
};

constexpr Set kUtf8{LX_CHARSET_AL32UTF8, "UTF-8"};
// The name fixes the byte order, so iconv adds no byte order mark. with_icu_string reads the same
// bytes as native units, which fits a little-endian machine.
constexpr Set kUtf16{LX_CHARSET_UTF16, "UTF-16LE"};

// One text and one direction, for each of the contestants.
class Job {
 public:
  Job(Set from, Set to, std::string text)
      : ours_(from.id, to.id),
        iconv_(iconv_open(to.name, from.name)),
        icu_from_(ucnv_open(from.name, &error_)),
        icu_to_(ucnv_open(to.name, &error_)),
        in_(std::move(text)),
        out_(4 * in_.size(), '\0') {}
  // A copy of a job would close the same handles twice, so jobs are shared through
  // std::shared_ptr.
  ~Job() {
    iconv_close(iconv_);
    ucnv_close(icu_from_);
    ucnv_close(icu_to_);
  }

  // Takes the whole text in one call. The buffer has four bytes for each byte of input: 262144
  // bytes of text get 1048576.
  size_t whole() {
    return lxgcnv(out_.data(), ours_.to(), out_.size(), in_.data(), ours_.from(), in_.size(),
                  ours_.glo());
  }

  size_t in_pieces() {
    constexpr size_t kPiece = 8192;
    size_t written = 0;
    // Pieces are cut by bytes, even inside a character, and the mode says whether more will
    // follow. A text of 20000 bytes goes as 8192 and 8192 with LXG_PIECE_MORE, then 3616 with
    // LXG_PIECE_LAST. One of exactly 16384 ends with a full last piece, not an empty one.
    for (size_t at = 0; at < in_.size(); at += kPiece) {
      const auto* source = reinterpret_cast<const ub1*>(&in_[at]);
      ub4 length = std::min(kPiece, in_.size() - at);
      const ub2 mode = at + kPiece < in_.size() ? LXG_PIECE_MORE : LXG_PIECE_LAST;
      // Output is appended, so what is already written moves the start and shrinks the room.
      // source and length are set afresh for each piece, and what the call leaves in them is not
      // carried over.
      written += lxgcvp(&out_[written], ours_.to(), out_.size() - written, &source, ours_.from(),
                        &length, mode, ours_.glo());
    }
    return written;
  }

  size_t with_iconv() {
    // iconv advances the pointers and lowers the counts it is given, so it works on locals and the
    // next run starts from the beginning again.
    char* in = in_.data();
    char* out = out_.data();
    size_t left = in_.size();
    size_t room = out_.size();
    iconv(iconv_, &in, &left, &out, &room);
    if (left != 0) std::abort();  // it would be timed on less of the text
    return room;
  }

  size_t with_icu_converter() {
    const char* in = in_.data();
    char* out = out_.data();
    // Cleared before each run, since ICU does nothing when handed a status that holds a failure.
    error_ = U_ZERO_ERROR;
    // Without a pivot buffer ICU uses one of its own, which requires the flush flag. The reset
    // flag before it clears what an earlier run left in the converters.
    ucnv_convertEx(icu_to_, icu_from_, &out, out + out_.size(), &in, in + in_.size(), nullptr,
                   nullptr, nullptr, nullptr, 1, 1, &error_);
    return out - out_.data();
  }

  // Sizes on the UTF-16 side are in units, hence the halving: 1048576 bytes of output are 524288
  // units. The result counts units from UTF-8 and bytes to it.
  int32_t with_icu_string(bool from_utf8) {
    int32_t length = 0;
    error_ = U_ZERO_ERROR;
    if (from_utf8) {
      u_strFromUTF8(reinterpret_cast<UChar*>(out_.data()), out_.size() / 2, &length, in_.data(),
                    in_.size(), &error_);
    } else {
      u_strToUTF8(out_.data(), out_.size(), &length, reinterpret_cast<UChar*>(in_.data()),
                  in_.size() / 2, &error_);
    }
    return length;
  }

 private:
  test::Conversion ours_;
  // Must stay declared before the converters: members are initialised in this order, and ucnv_open
  // reads the status.
  UErrorCode error_ = U_ZERO_ERROR;
  iconv_t iconv_;
  UConverter* icu_from_;
  UConverter* icu_to_;
  std::string in_;
  std::string out_;
};

// The phrases of a language that the set holds as they are. The peers replace what has no mapping
// back.
std::string text_for(const std::string& language, Set set) {
  constexpr size_t kSize = 256 << 10;
  test::Conversion conversion(kUtf8.id, set.id);
  test::Conversion back(set.id, kUtf8.id);
  const std::vector<std::string> phrases = test::real_phrases(language);
  std::string text;
  // Goes round the phrases again until 256 KB are reached, and may pass that by part of a phrase.
  // At least one phrase has to survive the round trip for the loop to end.
  for (size_t i = 0; text.size() < kSize; i = (i + 1) % phrases.size()) {
    if (back.whole(conversion.whole(phrases[i]).bytes).bytes == phrases[i]) {
      text += phrases[i] + ' ';
    }
  }
  return text;
}

void compare_both_ways(const std::string& language, Set set) {
  const std::string text = text_for(language, set);
  for (const bool from_utf8 : {true, false}) {
    // For the way back, the input is the same text converted into the set. The closures share one
    // job and its output buffer, so they have to run one after the other.
    const auto job =
        from_utf8 ? std::make_shared<Job>(kUtf8, set, text)
                  : std::make_shared<Job>(set, kUtf8, test::convert_text(kUtf8.id, set.id, text));
    const std::string name = language + (from_utf8 ? ", UTF-8 to " : ", UTF-8 from ") + set.name;
    const auto whole = [job] { return job->whole(); };
    // ICU has direct functions between UTF-8 and UTF-16; for the other sets it goes through a pair
    // of converters.
    if (set.id == kUtf16.id) {
      compare(name, "iconv", 1 / 2.5, whole, [job] { return job->with_iconv(); });
      compare(name, "ICU", language == "en" ? 0.25 : 1, whole,
              [=] { return job->with_icu_string(from_utf8); });
    } else {
      compare(name, "iconv", 1 / 1.5, whole, [job] { return job->with_iconv(); });
      compare(name, "ICU", 1 / 1.5, whole, [job] { return job->with_icu_converter(); });
    }
    // Here the peer is our own conversion of the same job in one call, which shows the cost of the
    // pieces.
    if (language == "ja") {
      compare(
          name + " in pieces", "whole", 1.2, [job] { return job->in_pieces(); }, whole);
    }
  }
}

// The sets whose texts change their mode, in files of mainframes and in mail.
void compare_modes(const std::string& language, Set set, double target) {
  const std::string text = text_for(language, set);
  const std::string converted = test::convert_text(kUtf8.id, set.id, text);
  const std::string name = language + ", UTF-8 ";
  // Both jobs are built before the loop, from the same text, so each direction handles the same
  // characters.
  for (const auto& [direction, job] : {std::pair("to ", std::make_shared<Job>(kUtf8, set, text)),
                                       {"from ", std::make_shared<Job>(set, kUtf8, converted)}}) {
    compare(
        name + direction + set.name, "ICU", target, [job] { return job->whole(); },
        [job] { return job->with_icu_converter(); });
  }
}

// The text must already be encoded in the source set, and the name shows its length in those
// bytes.
void compare_short(const std::string& name, Set from, Set to, const std::string& text) {
  const auto job = std::make_shared<Job>(from, to, text);
  compare(
      std::to_string(text.size()) + " bytes, " + name, "iconv", 1, [job] { return job->whole(); },
      [job] { return job->with_iconv(); });
}

// A caller with a small buffer converts the rest of its text again and again.
void compare_resuming(const std::string& name, ub2 to) {
  // Each call fills at most 64 bytes, then lxlocbrd tells how many source bytes were taken, and
  // the rest starts after them. It must be read before the next call on the same sets, and the
  // loop ends only if each call takes something.
  const auto resume = [to](size_t size) {
    const auto sets = std::make_shared<test::Conversion>(kUtf8.id, to);
    return [sets, text = test::real_text("ja", size)] {
      char out[64];
      for (std::string_view rest = text; !rest.empty();) {
        lxgcnv(out, sets->to(), sizeof out, rest.data(), sets->from(), rest.size(), sets->glo());
        rest.remove_prefix(sets->results().lxlocbrd);
      }
    };
  };
  compare_growth(name, 32 << 10, resume);
}

}  // namespace

void add_comparisons() {
  for (const char* language : {"en", "fr", "ru", "ja", "zh"}) compare_both_ways(language, kUtf16);
  constexpr Set kWestern{178, "windows-1252"};
  constexpr Set kShiftJis{LX_CHARSET_SHIFT_JIS, "Shift_JIS"};
  compare_both_ways("en", kWestern);
  compare_both_ways("fr", kWestern);
  compare_both_ways("ru", {171, "windows-1251"});
  compare_both_ways("ja", kShiftJis);
  compare_both_ways("ja", {LX_CHARSET_EUC_JP, "EUC-JP"});
  compare_both_ways("zh", {LX_CHARSET_GB18030, "GB18030"});

  for (const char* language : {"ja", "en"}) {
    compare_modes(language, {LX_CHARSET_IBM930, "ibm-930"}, 1);
    compare_modes(language, {LX_CHARSET_ISO_2022_JP, "ISO-2022-JP"}, 1.5);
  }
  compare_modes("ko", {LX_CHARSET_ISO_2022_KR, "ISO-2022-KR"}, 1.5);
  compare_modes("zh", {LX_CHARSET_ISO_2022_CN, "ISO-2022-CN"}, 1.5);
  compare_modes("zh", {LX_CHARSET_HZ, "HZ"}, 1.5);

  // The first four texts are 16 bytes each: eight Cyrillic letters of two bytes, for instance, or
  // five Japanese characters of three and a full stop.
  compare_short("English to UTF-16", kUtf8, kUtf16, "a smiling face..");
  compare_short("Russian to UTF-16", kUtf8, kUtf16, "смеяться");
  compare_short("French to UTF-8", kWestern, kUtf8, "visage tr\xE8s \xE9mu.");
  compare_short("Japanese to Shift_JIS", kUtf8, kShiftJis, "にっこり顔.");

  const std::string greeting = "にっこり顔、笑顔、ねこの顔";
  // Thirteen characters of three bytes make 39. The GBK and Big5 texts below have 44 bytes, twice
  // 21 and a separator of two; the GB18030 one has 21.
  compare_short("Japanese to Shift_JIS", kUtf8, kShiftJis, greeting);
  const std::string chinese = "微笑的脸和红心";
  const std::string traditional = "微笑的臉和紅心";
  compare_short("Chinese to GBK", kUtf8, {852, "GBK"}, chinese + ", " + chinese);
  compare_short("Chinese to GB18030", kUtf8, {LX_CHARSET_GB18030, "GB18030"}, chinese);
  compare_short("Chinese to Big5", kUtf8, {865, "BIG5"}, traditional + ", " + traditional);

  compare_resuming("resuming into X-JIS-FULLWIDTH-KANA", LX_CHARSET_JAPANESE_ESCAPED_1);
}

}  // namespace tessel::bench
