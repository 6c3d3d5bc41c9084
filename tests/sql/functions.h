// The SQL functions on texts that are written in UTF-8 and passed in a character set, in buffers of
// exactly their size. In these texts я, Я and 漢 stand for the set's sample characters.
#pragma once

#include <gtest/gtest.h>
#include <tesselcore/collation_names.h>
#include <tesselcore/sql.h>

#include <cstring>
#include <functional>
#include <string>

#include "support/exact_buffer.h"
#include "support/sort_versions.h"
#include "support/text_sets.h"

namespace tessel::test {

// Goes on behind each replacement, so a new text that contains the old one is not replaced again.
// from must not be empty, as find would then match at every position without end.
inline std::string replaced(std::string text, const std::string& from, const std::string& to) {
  for (size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size()) {
    text.replace(at, from.size(), to);
  }
  return text;
}

// Carries a set, the arguments that the calls share and the status word. The methods encode their
// texts, copy them into buffers of their exact size and hand back what the function gave; texts
// come back as bytes of the set, not decoded. Capacity, collation and raw stay as a test leaves
// them and apply to the later calls that use them.
class Sql : public SetLocale {
 public:
  // A value to recognise: if it is still in word after a call that was given the word, the
  // function did not write there.
  static constexpr lxkstatus kUntouched = 0xBEEF;

  explicit Sql(const SetKind& kind, const char* sort = nullptr)
      : SetLocale(kind.name), kind_(kind) {
    // Without a sort the collation keeps its default below. A name that is not found gives 0 and
    // fails the check, but the object is still built.
    if (sort == nullptr) return;
    const std::string name = with_built_versions(sort);
    collation = lxGetCollationID(name.data(), name.size(), glo());
    EXPECT_NE(collation, 0u) << name;
  }
  // The samples are the letters themselves here, so the replacements in bytes() change nothing.
  explicit Sql(const char* name, const char* sort = nullptr)
      : Sql(SetKind{name, "я", "Я", "漢"}, sort) {}

  // What the next calls pass, and the status word that the last one left.
  size_t capacity = 400;
  lxcollid collation = LX_COLL_USING_NLS_COMP;
  bool raw = false;  // the texts are bytes of the set already
  lxkstatus word = kUntouched;

  std::string bytes(const std::string& text) const {
    // Raw texts skip the samples as well as the encoding, so broken bytes reach the function
    // unchanged.
    if (raw) return text;
    return encode(replaced(replaced(replaced(text, "я", kind_.small), "Я", kind_.capital), "漢",
                           kind_.longest));
  }

  std::string concat(const std::string& a, const std::string& b) {
    return written({a, b}, [&](ub1* out, const ExactBuffer* in) {
      return lxkConcat(out, capacity, in[0].data(), in[0].size(), in[1].data(), in[1].size(), &word,
                       handle(), glo());
    });
  }
  std::string initcap(const std::string& text) {
    return written({text}, [&](ub1* out, const ExactBuffer* in) {
      return lxkInitcap2(out, capacity, in->data(), in->size(), &word, handle(), collation, glo());
    });
  }
  std::string to_case(const std::string& text, ub4 flags) {
    return written({text}, [&](ub1* out, const ExactBuffer* in) {
      return lxkToUL2(out, capacity, in->data(), in->size(), flags, &word, handle(), collation,
                      glo());
    });
  }
  std::string replace(const std::string& text, const std::string& search, const std::string& by,
                      ub2 charset_id = 0) {
    return written({text, search, by}, [&](ub1* out, const ExactBuffer* in) {
      return lxkReplace2(out, capacity, in[0].data(), in[0].size(), in[1].data(), in[1].size(),
                         in[2].data(), in[2].size(), charset_id, &word, handle(), collation, glo());
    });
  }
  std::string translate(const std::string& text, const std::string& from, const std::string& to) {
    return written({text, from, to}, [&](ub1* out, const ExactBuffer* in) {
      // Takes no status word, so word stays at kUntouched.
      return lxkTranslate2(out, capacity, in[0].data(), in[0].size(), in[1].data(), in[1].size(),
                           in[2].data(), in[2].size(), handle(), collation, glo());
    });
  }
  std::string pad(const std::string& text, const std::string& with, ub8 width, sb4 flags) {
    return written({text, with}, [&](ub1* out, const ExactBuffer* in) {
      return lxkPad(out, capacity, in[0].data(), in[0].size(), in[1].data(), in[1].size(), width,
                    flags, &word, handle(), glo());
    });
  }
  std::string trim(const std::string& text, const std::string& members, ub4 flags) {
    return written({text, members}, [&](ub1* out, const ExactBuffer* in) {
      // Starts at 1, so an empty result appears only if the call really wrote a length of 0.
      size_t length = 1;
      lxkTrim2(&length, out, capacity, in[0].data(), in[0].size(), in[1].data(), in[1].size(),
               flags, &word, handle(), collation, glo());
      return length;
    });
  }
  std::string substr(const std::string& text, sb4 position, sb4 count, ub4 flags = 0) {
    return written({text}, [&](ub1* out, const ExactBuffer* in) {
      size_t length = 1;
      lxkSubstr(&length, out, capacity, in->data(), in->size(), position, count, flags, &word,
                handle(), glo());
      return length;
    });
  }
  sb8 instr(const std::string& text, const std::string& search, sb4 position = 1,
            ub8 occurrence = 1, ub4 flags = 0) {
    const ExactBuffer in(bytes(text));
    const ExactBuffer wanted(bytes(search));
    // No status word is passed and none is reset, so word still holds what was there before.
    return lxkInstr2(in.data(), in.size(), wanted.data(), wanted.size(), position, occurrence,
                     flags, handle(), collation, glo());
  }
  bool like(const std::string& text, const std::string& pattern, const std::string& escape = "",
            ub4 flags = 0) {
    const ExactBuffer in(bytes(text));
    const ExactBuffer wanted(bytes(pattern));
    const ExactBuffer mark(bytes(escape));
    word = kUntouched;
    return lxkLike2(in.data(), in.size(), wanted.data(), wanted.size(), mark.data(), mark.size(), 0,
                    0, 0, 0, nullptr, flags, &word, handle(), collation, glo()) != 0;
  }

 private:
  std::string written(std::initializer_list<std::string> texts,
                      const std::function<size_t(ub1*, const ExactBuffer*)>& call) {
    // Filled completely before the call, because growing the vector could move the buffers. The
    // call gets a pointer to the first and finds the others in the order of the list.
    std::vector<ExactBuffer> inputs;
    for (const std::string& text : texts) inputs.emplace_back(bytes(text));
    const ExactBuffer out(capacity);
    word = kUntouched;
    // Cleared just before the call, as the word is, so that both tell of this call alone.
    glo()->lxgloloc.lxlocerr = 0;
    const size_t length = call(out.data(), inputs.data());
    EXPECT_LE(length, capacity);
    return out.text(length);
  }

  SetKind kind_;
};

// Runs a check once in each kind of set.
inline void in_every_set(const std::function<void(Sql&)>& check, const char* sort = nullptr) {
  for (const SetKind& kind : kSetKinds) {
    SCOPED_TRACE(std::string(kind.name) + " " + (sort != nullptr ? sort : ""));
    // A new object for each set, so that a capacity or raw flag that the check changes does not
    // reach the next one.
    Sql sql(kind, sort);
    check(sql);
  }
}

}  // namespace tessel::test
