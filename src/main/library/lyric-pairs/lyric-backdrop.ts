/** Fails with its sentence when the file can't be read. */
export type CheckLyricBackdrop = (file: string) => Promise<void>;

export const absentLyricBackdropCheck: CheckLyricBackdrop = async () => {};
