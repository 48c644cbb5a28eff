/* Exchanges two files atomically, so that neither path is ever missing. Node has no call for it. */
#define _GNU_SOURCE
#include <fcntl.h>
#include <node_api.h>
#include <stdio.h>
#include <string.h>

/* (paths): two null-terminated paths. Returns whether it worked: some file systems can't. */
static napi_value exchange(napi_env env, napi_callback_info info) {
  napi_value given, result;
  const char *one;
  napi_get_cb_info(env, info, &(size_t){1}, &given, NULL, NULL);
  napi_get_buffer_info(env, given, (void **)&one, NULL);
  const char *other = one + strlen(one) + 1;
  napi_get_boolean(env, !renameat2(AT_FDCWD, one, AT_FDCWD, other, RENAME_EXCHANGE), &result);
  return result;
}

NAPI_MODULE_INIT() {
  napi_value function;
  napi_create_function(env, "exchange", NAPI_AUTO_LENGTH, exchange, NULL, &function);
  return function;
}
