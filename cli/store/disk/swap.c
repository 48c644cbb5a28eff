/* Exchanges two files atomically, so that neither path is ever missing. Node has no call for it. */
#define _GNU_SOURCE
#include <fcntl.h>
#include <node_api.h>
#include <stdio.h>
#include <string.h>
#include <unistd.h>

/* Starts to write a new file to the disk. Where a rename replaces a file, ext4 does so itself, and a power cut leaves one
   of both; in an exchange it doesn't, and the file could be empty. Waits for nothing. */
static void begin_writing(const char *path) {
  int file = open(path, O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
  if (file < 0) return;
  sync_file_range(file, 0, 0, SYNC_FILE_RANGE_WRITE);
  close(file);
}

/* (paths): two null-terminated paths, the new file first. Returns whether it worked: some file systems can't. */
static napi_value exchange(napi_env env, napi_callback_info info) {
  napi_value given, result;
  const char *one;
  napi_get_cb_info(env, info, &(size_t){1}, &given, NULL, NULL);
  napi_get_buffer_info(env, given, (void **)&one, NULL);
  const char *other = one + strlen(one) + 1;
  begin_writing(one);
  napi_get_boolean(env, !renameat2(AT_FDCWD, one, AT_FDCWD, other, RENAME_EXCHANGE), &result);
  return result;
}

NAPI_MODULE_INIT() {
  napi_value function;
  napi_create_function(env, "exchange", NAPI_AUTO_LENGTH, exchange, NULL, &function);
  return function;
}
