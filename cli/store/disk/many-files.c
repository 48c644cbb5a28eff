/* Fingerprints of many folders, computed on several threads. */
#define _GNU_SOURCE
#include <dirent.h>
#include <errno.h>
#include <fcntl.h>
#include <node_api.h>
#include <pthread.h>
#include <stdatomic.h>
#include <stdint.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <unistd.h>

/* A further thread pays for each FOR_A_THREAD folders. */
enum { MOST_THREADS = 8, FOR_A_THREAD = 32 };

/* `count` folders below `root`, and a fingerprint for each. */
struct work {
  int root;
  const char **names;
  double *prints;
  size_t count;
  atomic_size_t next;
};

static uint64_t mix(uint64_t sum, uint64_t value) {
  sum = (sum ^ value) * 0x9E3779B97F4A7C15u;
  sum = (sum ^ sum >> 32) * 0xD6E8FEB86659FD93u;
  return sum ^ sum >> 32;
}

static uint64_t mix_text(uint64_t sum, const char *text) {
  size_t length = strlen(text);
  sum = mix(sum, length);
  for (uint64_t part; length; text += sizeof part) {
    size_t size = length < sizeof part ? length : sizeof part;
    part = 0;
    memcpy(&part, text, size);
    sum = mix(sum, part);
    length -= size;
  }
  return sum;
}

static uint64_t mix_time(uint64_t sum, struct timespec time) { return mix(mix(sum, time.tv_sec), time.tv_nsec); }

/* 0 when the folder can't be read. Of its subfolders only names count, since each has a fingerprint of its own. */
static double print_of(int root, const char *path) {
  int file = openat(root, *path ? path : ".", O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
  DIR *folder = file < 0 ? NULL : fdopendir(file);
  if (!folder) {
    if (file >= 0) close(file);
    return 0;
  }
  uint64_t sum = 0; /* A sum, since readdir has no fixed order. */
  struct dirent *entry;
  errno = 0;
  while ((entry = readdir(folder))) {
    const char *name = entry->d_name;
    struct stat stats;
    if (!strcmp(name, ".") || !strcmp(name, "..")) continue;
    if (fstatat(file, name, &stats, AT_SYMLINK_NOFOLLOW)) break;
    uint64_t own = mix(mix_text(0, name), stats.st_mode & S_IFMT);
    if (!S_ISDIR(stats.st_mode)) {
      own = mix(mix(own, stats.st_ino), stats.st_size);
      own = mix_time(mix_time(own, stats.st_mtim), stats.st_ctim);
    }
    sum += own;
  }
  int isWhole = !entry && !errno;
  closedir(folder);
  /* 52 bits, which a JavaScript number holds exactly. */
  return isWhole ? (double)((mix_text(sum, path) >> 12) + 1) : 0;
}

static void *run(void *given) {
  struct work *work = given;
  for (size_t i; (i = atomic_fetch_add(&work->next, 1)) < work->count;)
    work->prints[i] = print_of(work->root, work->names[i]);
  return NULL;
}

static void run_together(struct work *work) {
  pthread_t helpers[MOST_THREADS];
  size_t started = 0, wanted = work->count / FOR_A_THREAD;
  if (wanted > MOST_THREADS) wanted = MOST_THREADS;
  /* Asked only now: this call takes as long as looking at some files. */
  if (wanted && wanted >= (size_t)sysconf(_SC_NPROCESSORS_ONLN)) wanted = sysconf(_SC_NPROCESSORS_ONLN) - 1;
  while (started < wanted && !pthread_create(&helpers[started], NULL, run, work)) started++;
  run(work);
  while (started) pthread_join(helpers[--started], NULL);
}

/* (texts, prints): the root and the paths, each null-terminated, and an array for the fingerprints. */
static napi_value fill_prints(napi_env env, napi_callback_info info) {
  napi_value given[2];
  const char *text;
  struct work work = {0};
  napi_get_cb_info(env, info, &(size_t){2}, given, NULL, NULL);
  napi_get_buffer_info(env, given[0], (void **)&text, NULL);
  napi_get_typedarray_info(env, given[1], NULL, &work.count, (void **)&work.prints, NULL, NULL);
  work.root = open(text, O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (work.root < 0) return NULL;
  if ((work.names = malloc((work.count + 1) * sizeof *work.names))) {
    for (size_t i = 0; i < work.count; i++) work.names[i] = text += strlen(text) + 1;
    run_together(&work);
    free(work.names);
  }
  close(work.root);
  return NULL;
}

NAPI_MODULE_INIT() {
  const napi_property_descriptor functions[] = {
      {"fillPrints", .method = fill_prints, .attributes = napi_enumerable},
  };
  napi_define_properties(env, exports, 1, functions);
  return exports;
}
