// A process that runs tests ends with the run that started it; several files of tests may come by here.
if (process.listenerCount("disconnect") === 0)
  process.once("disconnect", () => process.kill(process.pid, "SIGKILL"));
