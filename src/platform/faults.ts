/** Where every fault of the platform ends that no caller can catch: the process's error output. */
export function reportFault(error: unknown): void {
  console.error(error);
}
