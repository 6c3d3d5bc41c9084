// Asking for one value. These also serve copies, so they use nothing of the language but the width
// of its terminator.
#include "params/store/store.h"
#include "params/texts.h"

namespace tessel::params {
namespace {

// Answers questions about the value at a given index of a key, optionally among those with one
// qualifier. The getters pack their arguments into a Query and add a test for the kind and an
// action that hands the result over; answer does the common lookup and runs the action last.
// Getters whose key may be UTF-16 pass through answer_for, which converts the name first. Most
// results are copied into the caller's memory, but lrmgsp and lrmgc give out pointers into the
// store.
struct Query {
  lrmhandle* handle;
  const char* qualifier;
  char* qualifier_out;
  ub4 qualifier_size;
  const char* key;
  ub4 index;
};

// For questions about a value's comment or origin, which do not depend on its kind.
bool is_any_kind(ub1) { return true; }

template <ub1 kKind>
bool is_kind(ub1 kind) {
  return kind == kKind;
}

// The index starts at 0 and counts matching values only; a null qualifier in the query matches any
// value. Null means that fewer values match than the index asks for.
const lrmvalue* find_value(const lrmctx& context, const lrmkey& key, const Query& query) {
  const ByteSpan qualifier = bytes_of(context, query.qualifier);
  ub4 to_skip = query.index;
  for (const lrmvalue* value = key.values; value != nullptr; value = value->next) {
    const bool counts =
        query.qualifier == nullptr ||
        (value->qualifier != nullptr && same_bytes(bytes_of(context, value->qualifier), qualifier));
    // The && keeps non-matching values from being counted. With qualifiers A, B, A and index 1 for
    // A, the first A lowers to_skip to 0, B leaves it, and the second A is returned.
    if (counts && to_skip-- == 0) return value;
  }
  return nullptr;
}

// Writes everything or nothing. shape.size also counts what follows the bytes, such as a
// terminator, so 5 bytes in a shape of size 6 are refused by a buffer of 5.
sword write_if_it_fits(void* out, size_t size, const Shape& shape) {
  if (shape.size > size) return LRM_ERROR_BUFFER_TOO_SMALL;
  write_shape(out, shape);
  return 0;
}

// Finds the value and gives out its qualifier; the result is then that of give(context, value).
template <typename Give>
sword answer(const Query& query, bool (*accepts)(ub1 kind), Give give) {
  const lrmctx* context = context_of(query.handle);
  if (context == nullptr) return LRM_ERROR_BAD_ARGUMENT;
  // A missing table is told apart from a missing key.
  if (context->table == nullptr) return LRM_FAILED;
  const lrmkey* key =
      query.key != nullptr ? find_key(*context, *context->table, query.key) : nullptr;
  if (key == nullptr) return LRM_ERROR_UNKNOWN_KEY;
  const lrmvalue* value = find_value(*context, *key, query);
  if (value == nullptr) return LRM_ERROR_NO_VALUE;
  // Tested before any output is written, so a value of the wrong kind leaves the caller's buffers
  // as they were.
  if (!accepts(value->kind)) return LRM_ERROR_WRONG_KIND;
  // Tells the caller which qualifier was met, above all when the query named none. It is written
  // before the value, so it may already be filled in when the value then turns out not to fit.
  if (query.qualifier_out != nullptr) {
    const Shape qualifier = text_shape(*context, bytes_of(*context, value->qualifier));
    if (const sword status = write_if_it_fits(query.qualifier_out, query.qualifier_size, qualifier))
      return status;
  }
  return give(*context, *value);
}

// The same for a key that is UTF-16 in UTF-16 mode.
template <typename Give>
sword answer_for(const void* key, Query query, bool (*accepts)(ub1 kind), Give give) {
  const lrmctx* context = context_of(query.handle);
  if (context == nullptr) return LRM_ERROR_BAD_ARGUMENT;
  const ByteText name(*context, key);
  if (name.failed()) return LRM_ERROR_OUT_OF_MEMORY;
  // Points into name, which therefore has to live until answer returns.
  query.key = name.chars();
  return answer(query, accepts, give);
}

sword copy_out(const void* key, const Query& query, bool (*accepts)(ub1 kind), void* out) {
  return answer_for(key, query, accepts, [out](const lrmctx& context, const lrmvalue& value) {
    // There is no size to check against: the accepted kind fixes how much out must hold. Just the
    // bytes in use are copied, without the padding up to the shape's full size.
    copy_bytes(out, shape_of(context, value.kind, value.value).bytes);
    return 0;
  });
}

sword copy_text_out(const lrmctx& context, const lrmvalue& value, void* out, size_t size) {
  const Shape text = shape_of(context, value.kind, value.value);
  // Outside UTF-16 mode the stored text goes out as it is, with a terminator of the context's
  // width.
  if (context.utf16 == 0) return write_if_it_fits(out, size, text);
  UnitText converted;
  if (!converted.assign(context, text.bytes)) return LRM_ERROR_OUT_OF_MEMORY;
  const ByteSpan bytes = converted.bytes();
  // The converted text needs a terminator of one lxuchar on top of its bytes, and size has to
  // cover both.
  return write_if_it_fits(out, size, {bytes, bytes.size() + sizeof(lxuchar)});
}

// Sets both outputs even when it returns LRM_ERROR_NO_VALUE. The pointer is good only while the
// value stays in the store: replacing the value or freeing the store ends it.
sword point_at(const lrmctx& context, const void* stored, const char** text, size_t* length) {
  *text = static_cast<const char*>(stored);
  *length = bytes_of(context, stored).size();
  return stored != nullptr ? 0 : LRM_ERROR_NO_VALUE;
}

}  // namespace
}  // namespace tessel::params

using namespace tessel;
using namespace tessel::params;

sword lrmgbv(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
             const void* key, ub4 index, ub1* value) {
  // The nullptr holds the place of the key until answer_for has converted the name.
  return copy_out(key, {handle, qualifier, qualifier_out, qualifier_size, nullptr, index},
                  is_kind<LRM_BOOLEAN>, value);
}

sword lrmgiv(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
             const void* key, ub4 index, sb4* value) {
  return copy_out(key, {handle, qualifier, qualifier_out, qualifier_size, nullptr, index},
                  is_kind<LRM_INTEGER>, value);
}

sword lrmg8v(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
             const void* key, ub4 index, ub8* value) {
  return copy_out(key, {handle, qualifier, qualifier_out, qualifier_size, nullptr, index},
                  is_kind<LRM_UNSIGNED64>, value);
}

// The number keeps its stored form, with the length in its first byte. Bytes of value beyond that
// length are not written.
sword lrmgonv(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
              const void* key, ub4 index, lnxnum* value) {
  return copy_out(key, {handle, qualifier, qualifier_out, qualifier_size, nullptr, index},
                  is_kind<LRM_NUMBER>, value);
}

// Serves any text kind, file names included. The size is in bytes and must include the terminator.
sword lrmgsv(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
             const void* key, ub4 index, void* text, ub4 size) {
  return answer_for(key, {handle, qualifier, qualifier_out, qualifier_size, nullptr, index},
                    is_text, [&](const lrmctx& context, const lrmvalue& value) {
                      return copy_text_out(context, value, text, size);
                    });
}

// The key is taken, and the text given, in the store's own character set even in UTF-16 mode,
// since nothing is converted here.
sword lrmgsp(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
             const char* key, ub4 index, const char** text, size_t* length) {
  return answer({handle, qualifier, qualifier_out, qualifier_size, key, index}, is_text,
                [&](const lrmctx& context, const lrmvalue& value) {
                  return point_at(context, value.value, text, length);
                });
}

// A value without a comment gives LRM_ERROR_NO_VALUE, the same as a value that does not exist.
sword lrmgc(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
            const char* key, ub4 index, const char** text, size_t* length) {
  return answer({handle, qualifier, qualifier_out, qualifier_size, key, index}, is_any_kind,
                [&](const lrmctx& context, const lrmvalue& value) {
                  return point_at(context, value.comment, text, length);
                });
}

sword lrmgps(lrmhandle* handle, const char* qualifier, char* qualifier_out, ub4 qualifier_size,
             const void* key, ub4 index, ub4* source, char* file_name) {
  const auto give = [&](const lrmctx&, const lrmvalue& value) {
    *source = value.source;
    if (value.source == LRM_FROM_FILE && value.source_name != nullptr && file_name != nullptr) {
      // Takes the terminating byte along. No size is passed in, so file_name must have room for
      // the name and one byte more; it stays untouched for values that did not come from a named
      // file.
      std::memcpy(file_name, value.source_name, value.source_name_length + 1);
    }
    return 0;
  };
  return answer_for(key, {handle, qualifier, qualifier_out, qualifier_size, nullptr, index},
                    is_any_kind, give);
}

// Looks at the context alone, so it works without a table; a handle without a context gives 0.
boolean lrmhorv(const lrmhandle* handle) {
  const lrmctx* context = context_of(handle);
  return context != nullptr ? context->answered_request : 0;
}
