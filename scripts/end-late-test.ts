// Preloaded into the tests: a file that waits without an end would hold up all others. What is left open fails it too.
if (process.env['NODE_TEST_CONTEXT'])
  setTimeout(() => {
    console.error(`${process.argv[1]} doesn't end. It still has: ${process.getActiveResourcesInfo().join(', ')}`);
    process.exit(1);
  }, 1_800_000).unref();
