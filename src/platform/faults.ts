/** Where every fault of the platform ends that nobody can be told about: the process's error output. */
export function reportFault(error: unknown): void {
  console.error(error);
}
