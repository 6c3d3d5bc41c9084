/* The description scanner: hands the items of a text to callbacks, follows inclusions, and asks the
 * user for what is still missing.
 *
 *   first second  key = value  list = (a, b)  title = "any text"  # a comment
 *
 * A value ends at a blank, tab, line feed or zero byte, or at one of  " # ( ) , =  and a quoted one
 * keeps its quotes. A backslash before one of those six, or before a character that cannot be
 * printed, drops the rest of the line and joins the next. A carriage return is an error. The text
 * is in the character set of NLS_LANG, which may not be one that escape sequences switch. In an
 * ASCII-based single-byte set with a binary sort, isprint() says what can be printed: letters
 * beyond ASCII need quotes, unless the process has set a locale with them.
 * Threads may scan at the same time. A callback must return: a jump loses the scan's copy of the
 * text and its reference on the language data. */
#ifndef TESSELCORE_DESCRIPTION_H
#define TESSELCORE_DESCRIPTION_H

#include <tesselcore/types.h>

/* Statuses, which are also message numbers. Any other non-zero status is a callback's own. */
enum {
  LCD_OTHER_STATUS = 100, /* also the result when memory runs out */
  LCD_INCLUDE = 102,      /* from `item`: the value names a file, to be scanned in its place */
  LCD_SKIP = 102,         /* from `missing`: this item needs no value */
  LCD_ASK = 103,          /* from `missing`: ask the user for its value */
  LCD_STOP = 161,         /* from `missing` */
  LCD_END_OF_TEXT = 200,  /* never returned */
  LCD_UNREADABLE_FILE = 201,
  LCD_NO_KEYWORD = 203,
  LCD_UNOPENED_LIST = 205,
  LCD_NESTED_LIST = 207,
  LCD_KEYWORD_IN_LIST = 208,
  LCD_VALUE_EXPECTED = 209,
  LCD_ENDS_IN_EQUALS = 210,
  LCD_BAD_CHARACTER = 211,
  LCD_UNCLOSED_QUOTE = 212,
  LCD_EMPTY_ANSWER = 214,
  LCD_NESTED_TOO_DEEP = 215,
  LCD_OUT_OF_MEMORY = 216,
  LCD_INCLUSION_FAILED = 217, /* the result after 201, 218 or 219 */
  LCD_ERROR_IN_FILE = 218,
  LCD_FILE_TOO_LARGE = 219,
  LCD_PROMPT = 400,
  LCD_SECOND_PROMPT = 401
};

enum { LCD_KIND_ERROR = 1, LCD_KIND_PROMPT = 4 };
enum { LCD_MAX_FILE_SIZE = 8192, LCD_MAX_FILE_NAME = 4095 };
/* Files within files, and files in one scan: beyond either it ends with LCD_NESTED_TOO_DEEP. */
enum { LCD_MAX_NESTING = 4, LCD_MAX_INCLUSIONS = 1000 };

/* Zeroed for each scan and filled by `open`. The scanner reads only `keeps_names`: while that is
 * NULL, it frees the names that come with LCD_SKIP and LCD_ASK by slcdfree(). */
typedef struct lcdhandle {
  void* first_word;
  void* keeps_names;
  void* words[3];
} lcdhandle;

/* Each returns 0 or a status. Texts are not terminated. */
typedef struct lcdcallbacks {
  sword (*open)(lcdhandle* handle, void* first, void* second, sb8 third, ub4 fourth, ub4* unused,
                void* user);
  /* A value without a keyword of its own comes with the last one, or with NULL. *number is 0 for a
   * keyword's own values, and otherwise counts the items from 1, with a list as one. `is_new` is 0
   * when the item continues the one before: by its keyword, or without one by its number. */
  sword (*item)(lcdhandle* handle, boolean is_new, const char* keyword, size_t keyword_length,
                const char* value, size_t value_length, ub4* number, void* user);
  /* Called after the text until it returns 0; of other statuses, only LCD_STOP and
   * LCD_OUT_OF_MEMORY end the scan. The answer to LCD_ASK is a line of standard input, cut to 399
   * bytes, and goes to `item`. The prompt is the name if *show_name is set, else LCD_PROMPT. */
  sword (*missing)(lcdhandle* handle, ub4* number, char** name, size_t* name_length, ub4* show_name,
                   void* user);
} lcdcallbacks;

/* The variable arguments begin with the message context, unless that is &lcddmy. In `report` there
 * follow: for LCD_OTHER_STATUS, a status; for a prompt, nothing; for any other message, a size_t
 * length and the item's text, the file's name, or "NULL". `print` takes a printf format. */
typedef struct lcdmessages {
  void (*report)(sword number, sword kind, ...);
  void (*print)(const char* format, ...);
} lcdmessages;

/* Reads the second part of an answer to LCD_PROMPT, which is joined to the first with "/". It
 * writes at most `room` bytes, and returns 0 for no answer. */
typedef boolean (*lcdreader)(char* buffer, size_t room, size_t* length);

TESSEL_BEGIN_DECLS

/* Scans the text from `first_byte` to `last_byte`, that one included, and leaves it unchanged. The
 * four arguments for `open` are only passed on. Returns 0 or the status that ended the scan, with
 * the number of the item at fault and its place in the text, or 0 and NULL. Those two outputs and
 * `reader` may be NULL. With `error_position`, only the failures of `open`, of memory and in
 * included files are reported. */
sword lcddrv(const lcdcallbacks* callbacks, const char* first_byte, const char* last_byte,
             void* open_first, void* open_second, sb4 open_third, ub4* error_item,
             const char** error_position, ub4 open_fourth, lcdreader reader, void* user,
             const lcdmessages* messages, const void* message_context);

/* ssMemMalloc() and ssMemFree(). */
void* slcdalloc(size_t size);
void slcdfree(void* block);

/* Its address is the message context that stands for none. */
extern const ub1 lcddmy;

TESSEL_END_DECLS

#endif
