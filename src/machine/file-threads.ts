/**
 * Node reads and writes all files in four threads, and a drive that hangs keeps each one that asks it: after a few songs
 * no file of any other drive could be read. To be called before the first one is.
 */
export function takeMoreFileThreads(): void {
  process.env.UV_THREADPOOL_SIZE ??= '128';
}
