/*
 * Checks the way of Arabic text from storage to display and back: first the layout of runs, the
 * letter forms and the ligatures one by one, then the whole conversions lxgs2d and lxgd2s. Each
 * test sets up a Display, which encodes text in its display set and calls the functions with
 * buffers of a chosen size. Expected results are written as sketches or Unicode text and encoded
 * in the same way, so that bytes are compared with bytes.
 */
#include <gtest/gtest.h>
#include <tesselcore/bidi.h>
#include <tesselcore/convert.h>

#include <cstring>

#include "support/conversion.h"
#include "support/exact_buffer.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

// A display set of one byte a character, with letter forms and ligatures, as the tests of shaping
// and ligatures require.
constexpr ub2 kVisual = 72;
constexpr ub2 kWithoutForms = LX_CHARSET_AR8EBCDICX;
constexpr ub2 kIsoArabic = 36;

// A handle that stores ISO 8859-6 and has a display set.
class Display {
 public:
  explicit Display(ub2 set, bool right_to_left = false, const char* name = "") : set_(set) {
    show_in(set);
    if (right_to_left) handle()->flags |= LX_HANDLE_RIGHT_TO_LEFT;
    std::strcpy(handle()->display_language, name);
  }

  lxhnd* handle() const { return locale_.handle(); }
  lxglo* glo() const { return locale_.glo(); }
  // The handle holds a slot and not an id, so the id is looked up first.
  void show_in(ub2 set) const {
    ub4 unlisted = 0;
    handle()->display_charset_slot =
        lxpe2i(set, *glo()->lxgloshr.lxshrobl, LX_OBJECT_CHARSET, &unlisted, 0);
  }
  std::string encode(std::u16string_view text) const {
    return convert_text(LX_CHARSET_UTF16, set_,
                        {reinterpret_cast<const char*>(text.data()), 2 * text.size()});
  }

  // The letters p, q and r stand for Arabic ones, so that the cases read in one direction.
  std::string line(std::string_view sketch) const {
    std::u16string text;
    for (const char c : sketch)
      text += c == 'p' ? u'\u0628' : c == 'q' ? u'\u062A' : c == 'r' ? u'\u062F' : c;
    return encode(text);
  }

  // Input and output have the same size, since layout moves characters without adding or dropping
  // one.
  std::string reorder(decltype(lxxlayout) function, const std::string& text) const {
    const ExactBuffer in(text);
    const ExactBuffer out(text.size());
    EXPECT_TRUE(function(out.data(), in.data(), in.size(), handle(), glo()));
    return out.text();
  }

  std::string shape(const std::string& text) const {
    const ExactBuffer in(text);
    const ExactBuffer out(text.size());
    EXPECT_TRUE(lxxshape(in.data(), in.size(), out.data(), out.size(), handle(), glo()));
    return out.text();
  }

  // The function returns the length that it wrote, and that much of the buffer is given back; a
  // refusal shows as an empty text.
  std::string convert(decltype(lxgs2d) function, const std::string& text, size_t room) const {
    const ExactBuffer in(text);
    const ExactBuffer out(room);
    return out.text(function(out.data(), room, in.data(), in.size(), handle(), glo()));
  }

 private:
  Locale locale_{".ISO-8859-6"};
  ub2 set_;
};

TEST(Layout, ReversesRunsAgainstTheDisplay) {
  // On a left-to-right display the Arabic run turns around as a whole, `pq r` to `r qp`, while AB
  // stays. A number inside keeps its own order, as 1.23 does, and a bracket in the run is
  // mirrored. On a right-to-left display the Arabic letters stay and the rest turns: 12 becomes 21
  // and A(B) becomes (B)A. The name matters too: in the last case the bracket between Arabic
  // letters is mirrored and the one between Latin letters is not.
  const struct {
    ub2 set;
    bool right_to_left;
    const char* name;
    const char* logical;
    const char* visual;
  } cases[] = {
      {kVisual, false, "", "pq r AB", "r qp AB"},
      {kVisual, false, "", "p1.23q", "q1.23p"},
      {kVisual, false, "", "p(q ) A", "( q)p A"},
      {kVisual, false, "", "p(q )A", " q)p)A"},
      {kVisual, false, "", "p(q)A", "(q)pA"},
      {kWithoutForms, false, "", "p 12 q", "q 12 p"},
      {kVisual, true, "AR-XBASICD", "p 12 A(B) q(", "p 21 (B)A q("},
      {kVisual, true, "ar-xbasic", "p(q A(B", "p)q B(A"},
  };
  for (const auto& test : cases) {
    const Display display(test.set, test.right_to_left, test.name);
    EXPECT_EQ(display.reorder(lxxlayout, display.line(test.logical)), display.line(test.visual))
        << test.logical;
  }
}

TEST(Layout, IsUndoneForWordsAndBlanks) {
  for (const char* name : {"", "AR-XBASIC"}) {
    for (const bool right_to_left : {false, true}) {
      const Display display(kVisual, right_to_left, name);
      // The text has letters and blanks but no digits or brackets; the round trip is expected for
      // such text, under either name and direction.
      const std::string text = display.line("pq r AB CD qp");
      EXPECT_EQ(display.reorder(lxxrlayout, display.reorder(lxxlayout, text)), text);
    }
  }
}

TEST(Shaping, GivesEachLetterTheFormThatItsNeighboursCallFor) {
  const Display display(kVisual);
  // Ain has all four forms in this set; dal does not join the letter after it.
  EXPECT_EQ(display.shape(display.encode(u"\u0639\u0639\u0639 \u062F\u0639")),
            display.encode(u"\uFECB\uFECC\uFECA \u062F\u0639"));
  // A shadda is passed over, and takes the form for a joined letter.
  EXPECT_EQ(display.shape(display.encode(u"\u0651\u0639\u0651\u0639")),
            display.encode(u"\u0651\uFECB\uFE7D\uFECA"));

  // This set has no letter forms, so shaping must hand the text back as it was.
  const Display plain(kWithoutForms);
  const std::string text = plain.encode(u"\u0639\u0651\u0639");
  EXPECT_EQ(plain.shape(text), text);
  EXPECT_FALSE(lxxshpr(plain.handle(), plain.glo()));
}

TEST(Ligatures, AreComposedOnlyFromTheirOwnComponents) {
  const Display display(kVisual);
  // Lam, lam and alef are three bytes. The first lam must stay and the other two become one
  // ligature, so two bytes remain and the ligature is the second. Taken apart and composed again,
  // it must give the same byte.
  const std::string parts = display.shape(display.encode(u"\u0644\u0644\u0627"));
  const ExactBuffer text(parts);
  const size_t length = lxxligc(text.data(), text.size(), display.handle(), display.glo());
  ASSERT_EQ(length, 2U);
  const ub1 ligature = text.data()[1];
  EXPECT_EQ(
      lxxclig(lxxfcm(ligature, display.handle(), display.glo()),
              lxxscm(ligature, display.handle(), display.glo()), display.handle(), display.glo()),
      ligature);
  // Taken apart, the text needs three bytes again; with less room nothing is written, not even a
  // part.
  for (const size_t room : {3, 2, 1}) {
    const ExactBuffer out(room);
    EXPECT_EQ(
        out.text(lxxligd(out.data(), room, text.data(), length, display.handle(), display.glo())),
        room == 3 ? parts : "");
  }
}

TEST(Ligatures, LoseNothingWhereThereAreNone) {
  const Display display(kVisual);
  for (unsigned pair = 0; pair <= 0xFFFF; ++pair) {
    ub1 text[] = {static_cast<ub1>(pair >> 8), static_cast<ub1>(pair)};
    // Goes through all 65536 pairs of bytes. Pairs that do compose are left out here; the others
    // must pass through unchanged.
    if (lxxclig(text[0], text[1], display.handle(), display.glo()) != 0) continue;
    ASSERT_EQ(lxxligc(text, 2, display.handle(), display.glo()), 2U) << pair;
    ASSERT_EQ(text[0] * 256U + text[1], pair);
  }

  const Display plain(kWithoutForms);
  const ExactBuffer in("abc");
  const ExactBuffer out(2);
  EXPECT_EQ(lxxligd(out.data(), out.size(), in.data(), in.size(), plain.handle(), plain.glo()), 0U);
}

TEST(DisplayOrder, ShapesComposesAndLaysOut) {
  const Display display(kVisual);
  const std::string stored = Display(kIsoArabic).encode(u"A \u0639\u0639 \u0644\u0627");
  // The text ends at the zero byte, so what follows it must not show up. Seven stored bytes become
  // six, because lam and alef share one.
  const std::string shown = display.convert(lxgs2d, stored + '\0' + "ignored", 7);
  EXPECT_EQ(shown, display.encode(u"A \uFEFB \uFECA\uFECB"));
  // The result has six bytes, and yet room for six is refused: the seven of the stored text have
  // to fit.
  EXPECT_EQ(display.convert(lxgs2d, stored, 6), "");
  EXPECT_EQ(display.convert(lxgd2s, shown, 7), stored);
  EXPECT_EQ(display.convert(lxgd2s, shown, 6), "");
  EXPECT_EQ(display.convert(lxgd2s, display.line("A rp"), 4), "A \xC8\xCF");

  // With SIZE_MAX as the length, the zero byte alone ends the text, and it is the last byte of the
  // buffer.
  const ExactBuffer ended(stored + '\0');
  const ExactBuffer out(7);
  EXPECT_EQ(
      out.text(lxgs2d(out.data(), 7, ended.data(), SIZE_MAX, display.handle(), display.glo())),
      shown);
}

TEST(DisplayOrder, EveryStorageSetGetsItsTextBackOrIsToldOfTheLoss) {
  const Display display(kVisual);
  std::u16string words = u"AB \u0645\u0631\u062D\u0628\u0627 \u0639\u0651\u0639";
  for (char16_t letter = 0x0621; letter <= 0x064A; ++letter) {
    // A letter that the display set lacks is encoded like the replacement character, and could not
    // come back.
    if (display.encode({&letter, 1}) == display.encode(u"\uFFFD")) continue;
    // Alone, in each place of a word, and after lam.
    words += {u' ', letter,    u' ',   letter, u'\u0628', letter,    u'\u0628', letter,
              u' ', u'\u0644', letter, u' ',   u'\u0628', u'\u0644', letter};
  }
  for (const ub2 set : convertible_sets()) {
    // The display set itself and the sets that are not of one byte a character are passed over.
    if (set == kVisual || lxhnsize(Conversion(set, set).from()) != 1) continue;
    lxhnmod(display.handle(), set, LX_ITEM_CHARSET, 0, display.glo());
    display.show_in(kVisual);
    const std::string stored = Display(set).encode(words);
    const std::string shown = display.convert(lxgs2d, stored, stored.size());
    const bool lost = display.glo()->lxgloloc.lxlocwarn == LX_WARNING_REPLACED;
    // The two Arabic sets must hold all the words. Another set may lose some, but then the warning
    // must say so; without it, the stored text must come back byte for byte.
    EXPECT_FALSE(lost && (set == kIsoArabic || set == kWithoutForms));
    EXPECT_TRUE(lost || display.convert(lxgd2s, shown, stored.size()) == stored) << set;
  }
}

TEST(DisplayOrder, OtherSetsKeepTheOrder) {
  const Display display(kWithoutForms);
  EXPECT_EQ(display.convert(lxgs2d, "A\xC8\xCF", 3), display.line("Apr"));
  EXPECT_EQ(display.convert(lxgd2s, display.line("Apr"), 3), "A\xC8\xCF");
  // Without a display set there is nothing to convert to, and the result is empty.
  display.handle()->display_charset_slot = 0;
  EXPECT_EQ(display.convert(lxgs2d, "A", 3), "");
  EXPECT_FALSE(lxxliga(display.handle(), display.glo()));
}

}  // namespace
}  // namespace tessel::test
