// Reads a log with expat.
#pragma once

#include <expat.h>

#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

namespace tessel::test {

// The contents of all elements, by name and in order.
using ParsedLog = std::map<std::string, std::vector<std::string>>;

// Wraps UTF-8 text in a root. Throws unless that is well formed.
inline ParsedLog parse_log(const std::string& log) {
  struct State {
    ParsedLog elements;
    std::string content;
  } state;
  const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser(
      XML_ParserCreate("UTF-8"), XML_ParserFree);
  XML_SetUserData(parser.get(), &state);
  XML_SetElementHandler(
      parser.get(),
      [](void* data, const char*, const char**) { static_cast<State*>(data)->content.clear(); },
      [](void* data, const char* name) {
        State& self = *static_cast<State*>(data);
        self.elements[name].push_back(self.content);
      });
  XML_SetCharacterDataHandler(parser.get(), [](void* data, const char* text, int length) {
    static_cast<State*>(data)->content.append(text, length);
  });

  const std::string document = "<LOG>" + log + "</LOG>";
  if (XML_Parse(parser.get(), document.data(), document.size(), 1) != XML_STATUS_OK) {
    throw std::runtime_error(XML_ErrorString(XML_GetErrorCode(parser.get())) + (": " + log));
  }
  return state.elements;
}

}  // namespace tessel::test
