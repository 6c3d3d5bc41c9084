/*
 * Checks the texts that the error manager makes from recorded errors and the message files of
 * their facilities. A test records an error, often through a library call that fails or through
 * text_of, and reads the text of position 1 with newest_text or of the whole stack with all_texts.
 * Reading can itself record errors on top, which have to go before the same record is read again.
 * The later tests vary the directory, the character set and the memory at hand.
 */
#include <tesselcore/hash_table.h>
#include <tesselcore/packages.h>

#include <cstdlib>

#include "support/exact_buffer.h"
#include "support/host_allocator.h"
#include "support/install_root.h"
#include "support/locale.h"
#include "support/running.h"
#include "support/temporary_folder.h"

namespace tessel::test {
namespace {

using testing::EndsWith;
using testing::StartsWith;

constexpr const char* kTooLarge =
    "LMM-00034: lmmmalloc was asked for more memory than one block can hold";

std::string built_messages(const std::string& facility) {
  return read_file(install_root() + "/zazevuv/mesg/" + facility + "us.msb");
}

class ErrorTexts : public Running {
 protected:
  // The size includes the closing zero, so a size of 6 leaves five characters, as in LMM-0.
  static std::string newest_text(lemctx* context, size_t size = 800) {
    const ExactBuffer buffer(size);
    const size_t length = lemgem(context, 1, buffer.chars(), size);
    EXPECT_EQ(buffer.data()[length], 0);
    return buffer.text(length);
  }
  std::string all_texts(size_t size) const {
    const ExactBuffer buffer(size);
    const size_t length = lembem(errors, 1, buffer.chars(), size);
    EXPECT_EQ(buffer.data()[length], 0);
    return buffer.text(length);
  }
  void ask_too_much() const { lmmmalloc(memory, lmmtophp(memory), SIZE_MAX, 0, "", 0); }

  // The text of a message with the one argument "x".
  static std::string text_of(lemctx* context, const char* product, const std::string& name,
                             ub4 number) {
    // The facility is freed before the text is read, so the record has to keep the product and
    // name that lead to the file.
    lemfacility* other = lemfaa(context, nullptr, product, name.c_str(), 9998, 9999);
    lemrec(context, other, number, 3, LSFTXTP, "x", LSFEND);
    lemfaf(context, other);
    return newest_text(context);
  }
};

TEST_F(ErrorTexts, AreSentencesWithTheirArguments) {
  lpmgetcompctx(program, "seventeen-letters");
  EXPECT_EQ(newest_text(errors),
            "LPM-00091: cannot look up the component name seventeen-letters: it is longer than 16 "
            "characters");
  LhtIntSearch(nullptr, 0, nullptr);
  EXPECT_THAT(newest_text(errors), StartsWith("LHT-00006: argument 1 of a hash table operation"));
  // No frame is set here, so the throw has nowhere to go, and the manager records an internal
  // error instead.
  lemprse(errors);
  EXPECT_EQ(newest_text(errors), "LEM-00900: internal error 4 in the error manager");
  EXPECT_EQ(text_of(errors, "ZAZEVUV", "LSF", 9),
            "LSF-00009: the flag 'x' is given twice in one directive");
  ask_too_much();
  EXPECT_EQ(newest_text(errors), kTooLarge);
  EXPECT_EQ(newest_text(errors, 6), "LMM-0");
  EXPECT_EQ(newest_text(errors, 1), "");
  // The text stops at 767 bytes, although the buffer has room for 800.
  lpmdelete(program, std::string(2000, 'x').c_str());
  EXPECT_EQ(newest_text(errors).size(), 767u);
}

TEST_F(ErrorTexts, SayWhatIsMissingAndListTheArguments) {
  lemrec(errors, facility, 1234567, 3, LSFTXTP, "a", LSFIVALUE, sb8{2}, LSFEND);
  EXPECT_EQ(newest_text(errors), "T-1234567: file not found; arguments: [a] [2]");
  // The record was at position 1 when its text was built. The failed lookup of the message then
  // put two errors above it, the first of them marked.
  EXPECT_EQ(take_errors(), "LEM-33 LEM-31* T-1234567");
  EXPECT_THAT(text_of(errors, "ZAZEVUV", "LMM", 77),
              testing::MatchesRegex("LMM-00077: .*not found[^\n]*; arguments: \\[x\\]"));
  EXPECT_EQ(take_errors(), "LEM-30* LMM-77");
  // The hook turns 77 into 34, so the sentence is that of LMM-34 with x as its first argument,
  // while the heading still says 77.
  errors->hooks->other_number = [](void*, ub4 number) { return number - 43; };
  EXPECT_THAT(text_of(errors, "ZAZEVUV", "LMM", 77), StartsWith("LMM-00077: x was asked"));
  take_errors();
  EXPECT_EQ(newest_text(errors), "");
  EXPECT_EQ(take_errors(), "LEM-33*");

  lemrec(errors, facility, 1, 3, LSFEND);
  EXPECT_EQ(text_of(errors, "ZAZEVUV", "LEM", 30),  // it needs two arguments
            "LEM-00030: a required value is missing or wrong: %s (%s); arguments: [x]");
  EXPECT_THAT(all_texts(800), EndsWith("[x]\nT-00001: file not found\n"));
  take_errors();

  const ExactBuffer buffer(14);
  EXPECT_EQ(lempgfm(errors, "T", 2, "SHOP", 5, 1, buffer.chars(), buffer.size()), 0u);
  EXPECT_STREQ(buffer.chars(), "T-00001: file");
}

TEST_F(ErrorTexts, OfTheWholeStackAreThoseThatWereThereAtFirst) {
  const SlosPayload payload{7202, 0, {5}};
  ask_too_much();
  lempbas(errors);
  lemprsc(errors, facility, &payload);
  lempbas(errors);
  record(1);
  record(2);
  const std::string whole =
      "T-00002: file not found\nT-00001: file not found\nAdditional information: 5\n" +
      std::string(kTooLarge) + "\n";
  // Size 24 ends just before the first line break, and size 30 after the T-000 of the second line.
  // After each round the errors that building the text added are dropped, until the four first
  // records are left.
  for (const size_t size : {size_t{1}, size_t{24}, size_t{30}, whole.size() + 1}) {
    EXPECT_EQ(all_texts(size), whole.substr(0, size - 1));
    while (lemged(errors) > 4) lemdec(errors, 1);
  }
}

TEST_F(ErrorTexts, ComeFromTheFileOfTheirOwnProductAndDirectory) {
  const TemporaryFolder home;
  home.write("shop/mesg/tus.msb", built_messages("lmm"));
  home.write("cafe/mesg/tus.msb", built_messages("lpm"));
  for (int index = 0; index < 30; ++index)
    home.write("own/t" + std::to_string(index) + "us.msb", built_messages("lpm"));
  home.write("own/tus.msb", built_messages("lpm"));
  record(1);  // loads the language data from the real install root
  // Facility and number are the same in both checks, so the product alone picks the sentence: SHOP
  // has the LMM file and CAFE the LPM one.
  setenv("VELMAR_HOME", home.path().c_str(), 1);
  EXPECT_THAT(text_of(errors, "SHOP", "T", 33), EndsWith("a size of zero"));
  EXPECT_THAT(text_of(errors, "CAFE", "T", 33), EndsWith("registered no functions"));
  use_install_root();

  // A context that ends must leave no file behind that points into it.
  for (int round = 0; round < 2; ++round) {
    // The second context may land at the address of the first, where a file kept from round 0
    // would pass for its own.
    const auto context = std::make_unique<lemctx>();
    lemini(context.get(), program, nullptr, nullptr, nullptr);
    lemsmc(context.get(), 4096, round);
    // The context is given a pointer into this string, which therefore lives until after lemfre.
    // The directory decides which file is read, although the product is SHOP.
    const std::string directory = home.path("own");
    context->message_directory = directory.c_str();
    EXPECT_THAT(text_of(context.get(), "SHOP", "T", 33), EndsWith("registered no functions"));
    for (int index = 0; index < 30; ++index) {
      EXPECT_THAT(text_of(context.get(), "SHOP", "T" + std::to_string(index), 60),
                  EndsWith("x is not loaded"));
    }
    lemfre(context.get());
  }
}

TEST_F(ErrorTexts, AreInTheCharacterSetOfTheirContext) {
  lemfacility* packages = lemfaa(errors, nullptr, "ZAZEVUV", "LPM", 3, 4);
  for (const char* name : {".AL32UTF8", ".IBM930", ".AL16UTF16"}) {
    const Locale locale(name);
    lemsli(errors, locale.handle());
    // UTF-16 text ends in two zero bytes: one is added here, and c_str brings the other.
    const std::string argument = locale.encode("日本") + '\0';
    lemrec(errors, packages, 60, 3, LSFTXTP, argument.c_str(), LSFEND);
    EXPECT_EQ(locale.decode(newest_text(errors)), "LPM-00060: the package 日本 is not loaded")
        << name;
    ask_too_much();  // its argument is the library's own, in ASCII
    EXPECT_EQ(locale.decode(newest_text(errors)), kTooLarge) << name;
  }
  lemfaf(errors, packages);
}

TEST_F(ErrorTexts, KeepANameThatEndsInACutCharacter) {
  lemfacility* packages = lemfaa(errors, nullptr, "ZAZEVUV", "LPM", 3, 4);
  const Locale locale(".AL32UTF8");
  lemsli(errors, locale.handle());
  // E9 opens a three-byte character in UTF-8, but the argument ends there. The words after it in
  // the message must not be taken for the rest of that character.
  lemrec(errors, packages, 60, 3, LSFTXTP, "caf\xE9", LSFEND);
  EXPECT_EQ(newest_text(errors), "LPM-00060: the package caf\xE9 is not loaded");
  lemfaf(errors, packages);
}

TEST_F(ErrorTexts, AreInUtf16WhateverSetTheHandleHadBefore) {
  lemfacility* packages = lemfaa(errors, nullptr, "ZAZEVUV", "LPM", 3, 4);
  for (const char* name : {".US7ASCII", ".AL32UTF8", ".IBM930"}) {
    const Locale locale(name);
    ASSERT_TRUE(lxhnmod(locale.handle(), LX_CHARSET_UTF16, LX_ITEM_CHARSET, 0, locale.glo()));
    lemsli(errors, locale.handle());
    lemrec(errors, packages, 60, 3, LSFTXTP, u"日本", LSFEND);
    EXPECT_EQ(locale.decode(newest_text(errors)), "LPM-00060: the package 日本 is not loaded")
        << name;
    ask_too_much();
    EXPECT_EQ(locale.decode(newest_text(errors)), kTooLarge) << name;
  }
  lemfaf(errors, packages);
}

TEST_F(ErrorTexts, EndInSingleByteModeWhenTheyAreCut) {
  const Locale locale(".IBM930");
  lemsli(errors, locale.handle());
  // The single a moves the two-byte characters by one byte, so that cuts fall both between two of
  // them and inside one. The 500 characters take 1000 bytes, more than the largest size.
  for (std::string word : {"", "a"}) {
    while (word.size() < 1500) word += "日";
    lemrec(errors, facility, 1, 3, LSFTXTP, locale.encode(word).c_str(), LSFEND);
    for (const size_t size : {60, 61, 800}) {
      // The byte 0F shifts back to single-byte characters, so a cut text has to keep room for it.
      EXPECT_THAT(newest_text(errors, size), EndsWith("\x0F")) << size;
      // Drops the errors that building the text put above the record, down to the marked one, so
      // that the record is the newest again.
      lemdtm(errors);
    }
  }
}

TEST_F(ErrorTexts, ReturnToAsciiWhenTheyAreCut) {
  const Locale locale(".ISO-2022-JP");
  lemsli(errors, locale.handle());
  std::string words;
  while (words.size() < 900) words += "日本 ";
  lemrec(errors, facility, 1, 3, LSFTXTP, locale.encode(words).c_str(), LSFEND);
  // One repeat of the words takes eleven bytes: three for each of two escapes, four for 日本 and one
  // for the space. Twenty sizes in a row therefore cut at each place within it.
  for (size_t size = 60; size < 80; ++size) {
    const std::string text = newest_text(errors, size);
    EXPECT_EQ(text.substr(text.rfind('\x1B'), 3), "\x1B(B") << size;
    lemdtm(errors);
  }
}

TEST_F(ErrorTexts, KeepTheirLanguageWhenThereIsNoMemoryForAnother) {
  setenv("NLS_LANG", "FRENCH_FRANCE.ISO-8859-1", 1);
  lxhclrsave();
  lpmdelete(program, "x");
  newest_text(errors);
  bool was_refused = true;
  // Refuses request 0, then 1 and so on, until lemsli ends without reaching the refused one. The
  // allocator goes away before lpmdelete, so that only lemsli runs short of memory.
  for (size_t request = 0; was_refused; ++request) {
    {
      HostAllocator allocator;
      allocator.refuse_request(request);
      lemsli(errors, nullptr);
      was_refused = allocator.has_refused();
    }
    lpmdelete(program, "x");
    EXPECT_EQ(newest_text(errors), "LPM-00060: the package x is not loaded") << request;
  }
  unsetenv("NLS_LANG");
  lxhclrsave();
}

TEST(ErrorTextsOutOfMemory, NeitherCrashNorLeak) {
  Locale();
  lpmshut();
  for_each_allocation_failure([] {
    lpmctx* program = lpminit();
    if (program == nullptr) return false;
    program->active = 1;
    lpmdelete(program, "x");
    char text[100] = "";
    lemsmc(program->errors->context, 2000, 0);
    lemgem(program->errors->context, 1, text, sizeof text);
    lpmterm(program);
    // Says whether the full text came out. The array starts empty, so the comparison also holds
    // when lemgem wrote nothing.
    return std::string_view(text) == "LPM-00060: the package x is not loaded";
  });
}

}  // namespace
}  // namespace tessel::test
