// The tour's steps in the runtime and the services on it.
#include <tesselcore/description.h>
#include <tesselcore/diaglog.h>
#include <tesselcore/errors.h>
#include <tesselcore/file.h>
#include <tesselcore/formatter.h>
#include <tesselcore/hash_table.h>
#include <tesselcore/os_file.h>
#include <tesselcore/parameters.h>
#include <tesselcore/timers.h>
#include <tesselcore/url_retrieval.h>

#include "library/tour.h"

namespace tessel::test {
namespace {

bool read_stream(Client& client) {
  const TemporaryFolder folder;
  folder.write("notes", "tea");
  SlosError error;
  SlfStream* file =
      SlfFopen("notes", folder.path().c_str(), SLF_READ, 0, SLF_NAMED_FILE, &error, 0);
  // A null stream counts as a lack of memory: the step returns false and may be taken again.
  if (file == nullptr) return false;
  EXPECT_EQ(client.written(SlfFread(file, client.text, 3, &error)), "tea");
  EXPECT_EQ(SlfFclose(file, &error, 0), 0);
  return true;
}

// Without its message file or the formatter, the error's text says what is missing.
bool print_error(Client& client) {
  lemctx* errors = client.program->errors->context;
  lemfacility* files = lemfaa(errors, nullptr, "ZAZEVUV", "LFI", 3, 3);
  if (files == nullptr) return false;
  lemrec(errors, files, 100, LEM_SEVERITY_ERROR, LSFTXTP, "this", LSFEND);
  // The text is copied into client.text, so it outlives the error record and the facility that are
  // given up next.
  const size_t length = lemgem(errors, 1, client.text, sizeof client.text);
  lemces(errors);
  lemfaf(errors, files);
  // Message 100 is "%s needs an open file", as read_message shows, and "this" fills its gap. Any
  // other text means that a part could not be loaded, so the step reports false instead of failing
  // the test.
  return client.written(length) == "LFI-00100: this needs an open file";
}

bool fill_hash_table(Client& client) {
  lmmctx* memory = client.program->memory->context;
  LhtInt* table =
      LhtIntCreate(nullptr, nullptr, 11, memory, lmmtophp(memory), nullptr, nullptr, nullptr);
  if (table == nullptr) return false;
  ub4 count = 0;
  // If an insertion is refused, count stays at the refused key. When key 20 fails, count is 20 and
  // keys 0 to 19 must still be found, so a failed insertion may not harm the entries before it.
  sword result = LHT_OK;
  while (count < 50 && (result = LhtIntInsert(table, count, &client)) == LHT_OK) ++count;
  void* value = nullptr;
  for (ub4 key = 0; key < count; ++key) EXPECT_EQ(LhtIntSearch(table, key, &value), LHT_OK);
  EXPECT_EQ(LhtIntDestroy(table, nullptr, nullptr), LHT_OK);
  // The loop ends with LHT_OK only when all 50 keys are in.
  return result == LHT_OK || succeeded(result, {LHT_OUT_OF_MEMORY});
}

bool use_runtime(Client& client) { return print_error(client) && fill_hash_table(client); }

// Returns 0 or LFI_FAILED.
sword write_line(lfictx* files, lfiname* name, std::string_view line) {
  lfifile* file = lfifini(files, LFIOPTY_OUTPUT | LFIOPTY_PROT, 0, LFIRF_TEXT, 0, 0, nullptr);
  if (file == nullptr) return LFI_FAILED;
  if (lfiopn(files, file, name) == 0 && lfiwr(files, file, line.data(), line.size()) >= 0) {
    // Closing can fail too, so its result decides whether the line counts as written.
    return lficls(files, file);
  }
  // A file that could not be opened or written is abandoned instead of closed, and replace_file
  // then expects the old content to be intact.
  lfiabt(files, file);
  return LFI_FAILED;
}

bool replace_file(Client& client) {
  const TemporaryFolder folder;
  const std::string notes = folder.write("notes.txt", "tea\n");
  lfictx* files = client.program->files->context;
  // The first folder of the list does not hold the file, so the name has to be resolved through
  // the second. With the default extension "notes" becomes notes.txt there.
  lfipath* path = lfimkpth(files, nullptr, ("/nowhere:" + folder.path()).c_str(), LFI_PATH_LIST);
  if (path == nullptr) return false;
  lfiname* name = lfimknam(files, path, "notes", LFI_EXTENSION_TXT, LFI_NAME_DEFAULT_EXTENSION);
  const bool replaced = name != nullptr && succeeded(write_line(files, name, "milk"), {LFI_FAILED});
  // The name is freed before the path it was made from, whether or not the writing succeeded.
  if (name != nullptr) {
    EXPECT_EQ(lfifno(files, name), 0);
  }
  EXPECT_EQ(lfifpo(files, path), 0);
  // The file holds either the whole new line or the whole old one. The text format adds the line
  // end that "milk" lacks.
  EXPECT_EQ(read_file(notes), replaced ? "milk\n" : "tea\n");
  return replaced;
}

bool read_url(Client& client) {
  const TemporaryFolder folder;
  const std::string url = "file://" + folder.write("notes", "tea");
  ub4 error = 0;
  // The settings are pairs of a name and a value, and the null pointer ends them.
  lpuctx* context = lpuinitc(&error, "nls_global_area", &client.glo, "http_proxy", "//proxy",
                             "http_no_proxy", "", nullptr);
  ub1* data = nullptr;
  size_t length = 0;
  ub1 at_end = 0;
  // The first failure stays in error and skips the calls after it, so the return below judges the
  // call that went wrong.
  if (error == LPU_OK) error = lpuopen(context, url.c_str(), nullptr, nullptr, 0);
  if (error == LPU_OK) error = lpuread(context, &data, &length, &at_end);
  if (error == LPU_OK) {
    // Compared while the context still exists, since lpuread hands out a pointer and not a copy in
    // a buffer of the caller's.
    EXPECT_EQ(std::string(data, data + length), "tea");
  }
  lputerm(context);
  return succeeded(error, {LPU_ERROR_NO_MEMORY, LPU_ERROR_BAD_PROXY, LPU_ERROR_FILE_OPEN});
}

ub4 log_one_message(ldmctx* context, const TemporaryFolder& folder) {
  sldmrepository* log = nullptr;
  if (const ub4 error = zirOpen(context, &log, folder.path().c_str(), "shop", 0, 0)) return error;
  // The array ends with a null pointer. If the message itself could not be made the first entry is
  // null as well, and the cause has to be asked from the context.
  ldmmsg* messages[] = {zirCreateMsg(context), nullptr};
  if (messages[0] == nullptr) return zirGetLastError(context);
  zirSetMessageText(messages[0], "a < b");
  return zirWrite(log, messages, /*flush=*/1);
}

bool write_log(Client& client) {
  const TemporaryFolder folder;
  const ldmoption options[] = {{ZIR_OPTION_ZONES, {client.zones}}, {ZIR_OPTION_END}};
  const ldmoption* option_list = options;
  ub4 error = 0;
  ldmctx* context = zirInit(&error, "UTF-8", nullptr, nullptr, nullptr, nullptr, 0, &option_list);
  if (context != nullptr) {
    // If zirInit returned no context, error keeps the status that it set.
    error = log_one_message(context, folder);
    EXPECT_EQ(zirTerm(context), ZIR_OK);
  }
  if (!succeeded(error, {ZIR_OUT_OF_MEMORY, ZIR_NO_POOL, ZIR_NO_LANGUAGE_DATA, ZIR_BAD_CHARSET}))
    return false;
  // The log is read after zirTerm, and the "<" of the message must be escaped in it.
  EXPECT_NE(read_file(folder.path("shop/log.xml")).find("a &lt; b"), std::string::npos);
  return true;
}

// The parse driver runs the grammar of the parameters.
bool read_parameters(Client& client) {
  const TemporaryFolder folder;
  // The command text names a second file, and only that one gives the towns. Finding them proves
  // that the parser followed the file name.
  const std::string text = "rows=20 more='" + folder.write("more.vlm", "towns=(Lund, Malmö)") + "'";
  static constexpr lrmdefinition kTable[] = {
      {.name = "rows", .position = LRM_NOT_POSITIONAL, .kind = LRM_INTEGER},
      {.name = "more", .position = LRM_NOT_POSITIONAL, .kind = LRM_FILE_NAME},
      {.name = "towns", .flags = LRM_LIST, .position = LRM_NOT_POSITIONAL, .kind = LRM_STRING},
      {.name = "unit", .default_text = "kg", .position = LRM_NOT_POSITIONAL, .kind = LRM_STRING},
      {}};
  const lrmdescriptor rules = {};
  lrmhandle* parameters = lrminit(
      &client.handle, &client.glo, [](void*, const char*) {}, nullptr, 0, nullptr, nullptr);
  if (parameters == nullptr) return false;
  const bool read = succeeded(lrmpst(parameters, &rules, kTable, text.c_str()),
                              {LRM_ERROR_OUT_OF_MEMORY, LRM_ERROR_PARSE_FAILED, LRM_ERROR_FILE});
  const auto value = [&](const char* key, ub4 index) {
    EXPECT_EQ(lrmgsv(parameters, nullptr, nullptr, 0, key, index, client.text, sizeof client.text),
              0);
    // Returned as a copy, because the next call writes over client.text.
    return std::string(client.text);
  };
  if (read) {
    // Values are counted from 0, so index 1 is the second town. No text sets unit, which therefore
    // has its default.
    EXPECT_EQ(value("towns", 1), "Malmö");
    EXPECT_EQ(value("unit", 0), "kg");
  }
  EXPECT_EQ(lrmtrm(parameters), 0);
  return read;
}

// The pool grows by one timer at a time.
bool start_timers(Client&) {
  ltmctx context = {};
  ub4 status = ltmini(&context, 1, LTM_POLLED);
  const ltmcallback ring = [](ltmctx*, void*, ltmtimer*, ub4, ub4) {};
  ltmtimer* timer = nullptr;
  // Three timers are started with 3000, 2000 and 1000, so the last one is due first. That is why
  // timer, which still points to it, must be the next to expire.
  for (ub4 delay = 3000; delay > 0 && status == 0; delay -= 1000) {
    status = ltmntm(&context, ring, nullptr, 0, &timer);
    if (status == 0) status = ltmstm(&context, timer, delay);
  }
  if (status == 0) {
    ub4 time_left = 0;
    ltmtimer* next = nullptr;
    ltmnxp(&context, nullptr, &time_left, &next);
    EXPECT_EQ(next, timer);
  }
  // Reached on success and on failure, so timers made before a refused request are ended too.
  ltmdei(&context);
  return succeeded(status, {LTM_ERROR_OUT_OF_MEMORY});
}

void ignore_report(sword, sword, ...) {}
void ignore_text(const char*, ...) {}

bool scan_description(Client&) {
  const TemporaryFolder folder;
  const std::string text = "a=1 include=" + folder.write("more", "b=(2, 3)");
  const lcdcallbacks callbacks = {
      [](lcdhandle*, void*, void*, sb8, ub4, ub4*, void*) { return 0; },
      [](lcdhandle*, boolean, const char* keyword, size_t keyword_length, const char* value,
         size_t value_length, ub4*, void* values) -> sword {
        // This status makes the driver go on with the file that the value names. Other values are
        // appended in order: 1 from the text, then 2 and 3 from the file, which gives "123". The
        // lambdas capture nothing, so the string reaches them through the last argument.
        if (std::string_view(keyword, keyword_length) == "include") return LCD_INCLUDE;
        static_cast<std::string*>(values)->append(value, value_length);
        return 0;
      },
      [](lcdhandle*, ub4*, char**, size_t*, ub4*, void*) { return 0; }};
  const lcdmessages silence = {ignore_report, ignore_text};
  std::string values;
  // The end is given as the address of the last character, not the one past it.
  const sword status = lcddrv(&callbacks, &text.front(), &text.back(), nullptr, nullptr, 0, nullptr,
                              nullptr, 0, nullptr, &values, &silence, &lcddmy);
  if (!succeeded(status, {LCD_OTHER_STATUS, LCD_OUT_OF_MEMORY})) return false;
  EXPECT_EQ(values, "123");
  return true;
}

}  // namespace

std::vector<Step> service_steps() {
  // The Memory tests use these names as suffixes, so each must be unique and made of letters,
  // digits and underscores.
  return {{"platform", read_stream}, {"runtime", use_runtime},
          {"file", replace_file},    {"url", read_url},
          {"diaglog", write_log},    {"params_and_parse_driver", read_parameters},
          {"timer", start_timers},   {"description", scan_description}};
}

}  // namespace tessel::test
