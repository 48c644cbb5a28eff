/* A program of Windows that starts Node with one of ours: PROGRAM, told when this is compiled, and found from here. */
#include <wchar.h>
#include <windows.h>

enum { LONGEST = 32768 };

static wchar_t here[LONGEST], line[LONGEST], cache[LONGEST];

/* The arguments as they were typed: what follows the name of this program. */
static const wchar_t *arguments(void) {
  const wchar_t *rest = GetCommandLineW();
  for (int quoted = 0; *rest && (quoted || !wcschr(L" \t", *rest)); rest++)
    if (*rest == L'"') quoted = !quoted;
  return rest;
}

#ifdef UPDATES
static int is_there(const wchar_t *path) { return GetFileAttributesW(path) != INVALID_FILE_ATTRIBUTES; }

/* Windows moves no folder that a program runs from: an update waits beside it for the next start. */
static void take_update(void) {
  static wchar_t now[LONGEST], next[LONGEST], old[LONGEST];
  swprintf(now, LONGEST, L"%ls\\resources", here);
  swprintf(next, LONGEST, L"%ls.next", now);
  swprintf(old, LONGEST, L"%ls.replaced", now);
  if (is_there(now) && !is_there(next)) return;
  /* The program that has asked for this start may still be ending. */
  for (int tries = 0; tries < 50 && is_there(now) && !MoveFileW(now, old); tries++) Sleep(200);
  if (!is_there(now) && !MoveFileW(next, now)) MoveFileW(old, now);
}
#endif

int main(void) {
  GetModuleFileNameW(NULL, here, LONGEST);
  *wcsrchr(here, L'\\') = 0;
  CharUpperBuffW(here, 1); /* as browsers write a drive */
#ifdef UPDATES
  take_update();
#endif
  SetEnvironmentVariableW(L"NODE_OPTIONS", NULL);
  if (ExpandEnvironmentStringsW(L"%LOCALAPPDATA%\\Orvik\\code", cache, LONGEST))
    SetEnvironmentVariableW(L"NODE_COMPILE_CACHE", cache);
  swprintf(line, LONGEST, L"\"%ls\\" APP L"\\node.exe\" --no-warnings \"%ls\\" APP L"\\programs\\" PROGRAM L"\"%ls", here,
           here, arguments());

  /* Whoever ends this process ends Node with it. */
  HANDLE job = CreateJobObjectW(NULL, NULL);
  JOBOBJECT_EXTENDED_LIMIT_INFORMATION limits = {0};
  limits.BasicLimitInformation.LimitFlags = JOB_OBJECT_LIMIT_KILL_ON_JOB_CLOSE | JOB_OBJECT_LIMIT_SILENT_BREAKAWAY_OK;
  SetInformationJobObject(job, JobObjectExtendedLimitInformation, &limits, sizeof limits);

  /* Node inherits this process's input and output. */
  STARTUPINFOW start;
  GetStartupInfoW(&start);
  PROCESS_INFORMATION node;
  if (!CreateProcessW(NULL, line, NULL, NULL, TRUE, CREATE_SUSPENDED | FLAGS, NULL, NULL, &start, &node)) return 1;
  AssignProcessToJobObject(job, node.hProcess);
  ResumeThread(node.hThread);
  WaitForSingleObject(node.hProcess, INFINITE);
  DWORD code = 1;
  GetExitCodeProcess(node.hProcess, &code);
  return (int)code;
}
