/* Writes new files and links contents into a store, on several threads, while JavaScript goes on. Whatever fails here
   is left to the caller, which has a slower way for everything. With it, restoring 10,000 files takes 0.7 of the
   time. */
#define _GNU_SOURCE
#include <errno.h>
#include <fcntl.h>
#include <node_api.h>
#include <openssl/sha.h>
#include <pthread.h>
#include <stdatomic.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <time.h>
#include <unistd.h>

/* Threads that write to the same folder block each other, so each takes some neighbours at a time. */
enum { THREADS = 6, NEIGHBOURS = 64, NAME_SIZE = 2 * SHA256_DIGEST_LENGTH };

struct file {
  char *content, *path;
};

/* In: size and mode of each file. Out: its mtime and ctime in milliseconds, or 0 if the file wasn't written. One more
   entry at the end counts the files begun, for progress. A file with an empty path is only linked into the store. */
typedef double facts[2];

struct work {
  int supply, store, target;
  struct file *files;
  facts *facts;
  size_t count;
  atomic_size_t next;
  napi_ref given[2];
  napi_async_work task;
  napi_deferred promise;
};

/* mkdir -p for the parent folder of a path. */
static int make_folder(int root, char *path) {
  char *end = strrchr(path, '/');
  if (!end) return 0;
  *end = 0;
  if (mkdirat(root, path, 0777) && errno == ENOENT && make_folder(root, path)) mkdirat(root, path, 0777);
  *end = '/';
  return 1;
}

static int is_content(const char *bytes, size_t size, const char *name) {
  unsigned char sum[SHA256_DIGEST_LENGTH];
  char text[2 * sizeof sum + 1];
  SHA256((const unsigned char *)bytes, size, sum);
  for (size_t i = 0; i < sizeof sum; i++) sprintf(text + 2 * i, "%02x", sum[i]);
  return !strcmp(text, name);
}

/* Reads a content from the supply, or without one from the store. NULL unless its hash is right. */
static char *read_content(struct work *work, const char *name, size_t size) {
  int isSupplied = work->supply >= 0;
  char path[NAME_SIZE + 16];
  if (isSupplied)
    sprintf(path, "%.1s/%s", name, name);
  else
    sprintf(path, "objects/%.2s/%.2s/%s", name, name + 2, name);
  int source = openat(isSupplied ? work->supply : work->store, path, O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
  if (source < 0) return NULL;
  char *content = malloc(size + 1); /* one more, to notice a file that is too long */
  ssize_t length = content ? read(source, content, size + 1) : -1;
  close(source);
  if (length == (ssize_t)size && is_content(content, size, name)) return content;
  free(content);
  return NULL;
}

/* Opens a folder in another one, and makes it if it is missing. -1 for a symlink. */
static int enter(int parent, const char *name) {
  const int flags = O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC;
  int folder = openat(parent, name, flags);
  if (folder < 0 && errno == ENOENT && (!mkdirat(parent, name, 0777) || errno == EEXIST))
    folder = openat(parent, name, flags);
  return folder;
}

/* Links a content from the supply into the store. Returns 0 also when a damaged copy was found before: JavaScript then
   checks the hash. */
static int give_content(struct work *work, const char *name) {
  char supplied[NAME_SIZE + 16], first[16], second[3], damaged[NAME_SIZE + 16];
  sprintf(supplied, "%.1s/%s", name, name);
  sprintf(first, "objects/%.2s", name);
  sprintf(second, "%.2s", name + 2);
  sprintf(damaged, "%s.damaged", name);
  int outer = enter(work->store, first), folder = outer < 0 ? -1 : enter(outer, second);
  int isThere = folder >= 0 && (!linkat(work->supply, supplied, folder, name, 0) || errno == EEXIST) &&
                faccessat(folder, damaged, F_OK, 0) != 0;
  if (folder >= 0) close(folder);
  if (outer >= 0) close(outer);
  return isThere;
}

static double milliseconds(struct timespec time) { return time.tv_sec * 1e3 + time.tv_nsec / 1e6; }

static void write_file(struct work *work, struct file *file, facts facts) {
  size_t size = facts[0];
  mode_t mode = facts[1];
  facts[0] = facts[1] = 0;
  if (strlen(file->content) != NAME_SIZE || strspn(file->content, "0123456789abcdef") != NAME_SIZE) return;
  if (!*file->path) {
    facts[0] = give_content(work, file->content);
    return;
  }
  char *content = read_content(work, file->content, size);
  if (!content) return;
  const int flags = O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC;
  int target = openat(work->target, file->path, flags, mode);
  if (target < 0 && errno == ENOENT && make_folder(work->target, file->path))
    target = openat(work->target, file->path, flags, mode);
  if (target >= 0) {
    /* File systems stamp writes with a coarse clock. An mtime from the precise one shows later whether anybody else has
       written. */
    struct timespec now[2];
    struct stat stats;
    clock_gettime(CLOCK_REALTIME, now);
    now[1] = now[0];
    if (write(target, content, size) == (ssize_t)size && !futimens(target, now) && !fstat(target, &stats) &&
        ((stats.st_mode & 0777) == mode || (!fchmod(target, mode) && !fstat(target, &stats)))) {
      facts[0] = milliseconds(stats.st_mtim);
      facts[1] = milliseconds(stats.st_ctim);
    } else
      unlinkat(work->target, file->path, 0);
    close(target);
  }
  free(content);
}

static void *run(void *given) {
  struct work *work = given;
  for (size_t i; (i = atomic_fetch_add(&work->next, NEIGHBOURS)) < work->count;)
    for (size_t end = i + NEIGHBOURS; i < end && i < work->count; i++) {
      write_file(work, &work->files[i], work->facts[i]);
      work->facts[work->count][0] = i + 1;
    }
  return NULL;
}

static void run_together(napi_env env, void *given) {
  pthread_t helpers[THREADS - 1];
  int started = 0;
  while (started < THREADS - 1 && !pthread_create(&helpers[started], NULL, run, given)) started++;
  run(given);
  while (started) pthread_join(helpers[--started], NULL);
}

static void finish(napi_env env, napi_status status, void *given) {
  struct work *work = given;
  napi_value nothing;
  napi_get_undefined(env, &nothing);
  napi_resolve_deferred(env, work->promise, nothing);
  for (int i = 0; i < 2; i++) napi_delete_reference(env, work->given[i]);
  napi_delete_async_work(env, work->task);
  close(work->supply);
  close(work->store);
  close(work->target);
  free(work->files);
  free(work);
}

static char *take_text(char **rest) {
  char *text = *rest;
  *rest += strlen(text) + 1;
  return text;
}

static int open_folder(char **rest) { return open(take_text(rest), O_RDONLY | O_DIRECTORY | O_CLOEXEC); }

/* (texts, facts): null-terminated texts. First the folders of the supply, the store and the new files, then the hash
   and the path of each file. */
static napi_value write_files(napi_env env, napi_callback_info info) {
  napi_value given[2], name, promise;
  char *rest;
  struct work *work = calloc(1, sizeof *work);
  napi_get_cb_info(env, info, &(size_t){2}, given, NULL, NULL);
  for (int i = 0; i < 2; i++) napi_create_reference(env, given[i], 1, &work->given[i]);
  napi_get_buffer_info(env, given[0], (void **)&rest, NULL);
  napi_get_typedarray_info(env, given[1], NULL, &work->count, (void **)&work->facts, NULL, NULL);
  work->count = work->count / 2 - 1;
  work->supply = open_folder(&rest);
  work->store = open_folder(&rest);
  work->target = open_folder(&rest);
  work->files = calloc(work->count, sizeof *work->files);
  if (!work->files) {
    memset(work->facts, 0, work->count * sizeof *work->facts); /* out of memory: nothing gets written here */
    work->count = 0;
  }
  for (struct file *file = work->files; file < work->files + work->count; file++) {
    file->content = take_text(&rest);
    file->path = take_text(&rest);
  }
  napi_create_promise(env, &work->promise, &promise);
  napi_create_string_utf8(env, "orvik", NAPI_AUTO_LENGTH, &name);
  napi_create_async_work(env, NULL, name, run_together, finish, work, &work->task);
  napi_queue_async_work(env, work->task);
  return promise;
}

NAPI_MODULE_INIT() {
  napi_value function;
  napi_create_function(env, "writeFiles", NAPI_AUTO_LENGTH, write_files, NULL, &function);
  return function;
}
