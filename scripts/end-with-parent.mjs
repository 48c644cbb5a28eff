// Preloaded into npm: kills it when its parent has died, which closes the pipe to stdin.
process.stdin
  .on('end', () => process.kill(process.pid, 'SIGKILL'))
  .resume()
  .unref();
