// Loaded before npm: ends it as soon as whoever started it has ended, in whatever way. Their pipe is closed then.
process.stdin
  .on('end', () => process.kill(process.pid, 'SIGKILL'))
  .resume()
  .unref();
