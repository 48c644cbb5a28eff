/* What takes long where there are many versions. */
#include <node_api.h>
#include <stdint.h>
#include <stdlib.h>
#include <string.h>

enum { HASH = 64 };

struct text {
  const char *start, *at, *end;
};

struct columns {
  int32_t *starts, *messages, *message_ends;
  uint8_t *escaped;
  int32_t *parents;
  double *dates, *written;
};

static int take(struct text *text, const char *wanted) {
  size_t length = strlen(wanted);
  if ((size_t)(text->end - text->at) < length || memcmp(text->at, wanted, length)) return 0;
  text->at += length;
  return 1;
}

/* Looks at all characters in any case: they are random, and guessing at each of them takes ten times as long. */
static int take_hash(struct text *text) {
  int others = 0;
  if (text->end - text->at < HASH) return 0;
  for (int i = 0; i < HASH; i++) {
    unsigned char letter = text->at[i] - 'a', digit = text->at[i] - '0';
    others |= (letter > 5) & (digit > 9);
  }
  text->at += HASH;
  return !others && take(text, "\"");
}

static int take_digits(struct text *text, int most, int64_t *value) {
  int count = 0;
  for (*value = 0; count < most && text->at < text->end && *text->at >= '0' && *text->at <= '9'; count++)
    *value = *value * 10 + (*text->at++ - '0');
  return count;
}

/* A time has no more digits than these. Its parts are exact, and their sum is what JavaScript reads. */
static int take_number(struct text *text, double *number) {
  static const double powers[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7};
  int64_t whole, fraction = 0;
  int digits = 0;
  if (!take_digits(text, 15, &whole)) return 0;
  if (take(text, ".") && !(digits = take_digits(text, 7, &fraction))) return 0;
  *number = whole + fraction / powers[digits];
  return text->at < text->end && (*text->at == ',' || *text->at == ']');
}

static int take_message(struct text *text, uint8_t *isEscaped) {
  for (; text->at < text->end && *text->at != '"'; text->at++) {
    if (*text->at == '\\' && (*isEscaped = 1, ++text->at == text->end)) return 0;
    if ((unsigned char)*text->at < ' ') return 0;
  }
  return text->at < text->end;
}

static int take_row(struct text *text, const struct columns *columns, size_t row) {
  columns->starts[row] = text->at - text->start;
  if (!take(text, "[\"") || !take_hash(text) || !take(text, ",\"")) return 0;
  if (!take(text, "\"") && !take_hash(text)) return 0;
  if (!take(text, ",") || !take_number(text, &columns->dates[row]) || !take(text, ",\"")) return 0;
  columns->messages[row] = text->at - text->start;
  if (!take_message(text, &columns->escaped[row])) return 0;
  columns->message_ends[row] = text->at - text->start;
  if (!take(text, "\",\"") || (!take(text, "\"") && !take_hash(text))) return 0;
  if (take(text, ",") && !take_number(text, &columns->written[row])) return 0;
  /* What follows is read when somebody needs it. */
  const char *end = memchr(text->at, '\n', text->end - text->at);
  if (memchr(text->at, 0, (end ? end : text->end) - text->at)) return 0;
  text->at = end ? end + 1 : text->end;
  return 1;
}

/* Where the row of a hash is noted, or will be. Hashes are random: some digits tell most of them apart. */
static int32_t *slot_of(int32_t *slots, size_t size, const char *bytes, const int32_t *starts, const char *hash) {
  uint64_t digits;
  memcpy(&digits, hash, sizeof digits);
  for (size_t slot = digits * 0x9E3779B97F4A7C15u >> 32;; slot++) {
    int32_t *found = &slots[slot & (size - 1)];
    if (!*found || !memcmp(bytes + starts[*found - 1] + 2, hash, HASH)) return found;
  }
}

static int find_parents(const char *bytes, const struct columns *columns, size_t count) {
  size_t size = 2;
  while (size < count * 2) size *= 2;
  int32_t *slots = calloc(size, sizeof *slots);
  if (!slots) return 0;
  for (size_t row = 0; row < count; row++)
    *slot_of(slots, size, bytes, columns->starts, bytes + columns->starts[row] + 2) = row + 1;
  for (size_t row = 0; row < count; row++) {
    const char *parent = bytes + columns->starts[row] + HASH + 5;
    columns->parents[row] = *parent == '"' ? -1 : *slot_of(slots, size, bytes, columns->starts, parent) - 1;
  }
  free(slots);
  return 1;
}

/* (bytes, starts, messages, messageEnds, escaped, parents, dates, written): fills the columns, and returns how many rows
   there are; -1 when one isn't plain or is damaged, and JavaScript has to look. */
static napi_value find_rows(napi_env env, napi_callback_info info) {
  napi_value given[8], result;
  void *columns[7];
  size_t length, count = 0;
  struct text text;
  napi_get_cb_info(env, info, &(size_t){8}, given, NULL, NULL);
  napi_get_buffer_info(env, given[0], (void **)&text.start, &length);
  for (int i = 0; i < 7; i++) napi_get_typedarray_info(env, given[i + 1], NULL, NULL, &columns[i], NULL, NULL);
  const struct columns all = {columns[0], columns[1], columns[2], columns[3], columns[4], columns[5], columns[6]};
  text.at = text.start;
  text.end = text.start + length;
  while (text.at < text.end && take_row(&text, &all, count)) count++;
  int isWhole = text.at == text.end && find_parents(text.start, &all, count);
  napi_create_int32(env, isWhole ? (int32_t)count : -1, &result);
  return result;
}

/* A field that each record has: a number, or a text between two places. */
struct field {
  uint32_t tag;
  const double *numbers;
  const int32_t *places;
  const char *texts;
};

static char *put_number(char *to, uint64_t value) {
  for (; value > 127; value >>= 7) *to++ = value | 128;
  *to++ = value;
  return to;
}

static char *put_field(char *to, const struct field *field, size_t record) {
  if (field->numbers) {
    const double value = field->numbers[record], most = 9007199254740991;
    return value < 1 ? to : put_number(put_number(to, field->tag), value < most ? value : most);
  }
  const int32_t start = field->places[2 * record], length = field->places[2 * record + 1] - start;
  if (!length) return to;
  to = put_number(put_number(to, field->tag), length);
  return (char *)memcpy(to, field->texts + start, length) + length;
}

enum { MOST_FIELDS = 8, LONGEST_NUMBER = 10 };

static void free_records(napi_env env, void *records, void *hint) {
  (void)env, (void)hint;
  free(records);
}

/* (tag, count, tag, values, texts, tag, values, texts, …): returns so many records of these fields. */
static napi_value write_records(napi_env env, napi_callback_info info) {
  napi_value given[2 + 3 * MOST_FIELDS], result = NULL;
  struct field fields[MOST_FIELDS] = {0};
  uint32_t tag, count;
  size_t args = 2 + 3 * MOST_FIELDS;
  napi_get_cb_info(env, info, &args, given, NULL, NULL);
  napi_get_value_uint32(env, given[0], &tag);
  napi_get_value_uint32(env, given[1], &count);
  struct field *end = fields;
  size_t size = 0;
  for (napi_value *at = given + 2; at < given + args; at += 3, end++) {
    napi_typedarray_type type;
    void *values;
    napi_get_value_uint32(env, at[0], &end->tag);
    napi_get_typedarray_info(env, at[1], &type, NULL, &values, NULL, NULL);
    size += count * 2 * LONGEST_NUMBER;
    if (type == napi_float64_array) end->numbers = values;
    else {
      napi_get_buffer_info(env, at[2], (void **)&end->texts, NULL);
      end->places = values;
      for (size_t i = 0; i < count; i++) size += end->places[2 * i + 1] - end->places[2 * i];
    }
  }
  char *records = malloc(size + (count + 1) * 2 * LONGEST_NUMBER), *to = records;
  if (!records) return NULL;
  for (size_t i = 0; i < count; i++) {
    to = put_number(to, tag);
    /* The length comes first and is known last. */
    char *content = to + LONGEST_NUMBER, *rest = content;
    for (struct field *field = fields; field < end; field++) rest = put_field(rest, field, i);
    to = put_number(to, rest - content);
    memmove(to, content, rest - content);
    to += rest - content;
  }
  napi_create_external_buffer(env, to - records, records, free_records, NULL, &result);
  return result;
}

NAPI_MODULE_INIT() {
  const napi_property_descriptor functions[] = {
      {"findRows", .method = find_rows, .attributes = napi_enumerable},
      {"writeRecords", .method = write_records, .attributes = napi_enumerable},
  };
  napi_define_properties(env, exports, 2, functions);
  return exports;
}
