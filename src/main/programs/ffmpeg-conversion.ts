import { statfs } from 'node:fs/promises';
import { ProgramError, runProgram } from '../../machine/run-program.ts';
import { Refusal } from '../../shared/refusal.ts';
import { findFfmpegTool } from './find-executable.ts';

const LONGEST_MS = 30 * 60 * 1000;
const MAX_UNFINISHED_LINE = 4096;
const FULL_BYTES = 1024 * 1024;

export interface FfmpegConversion {
  /** Inputs, filters and codecs: all but the output. */
  readonly arguments: readonly string[];
  readonly output: string;
  /** Where names without a path are looked for. */
  readonly folder: string;
  /** What the host reads without an ffmpeg that starts. */
  readonly installMessage: string;
  /** What the host reads when ffmpeg gives up. */
  readonly decodeMessage: string;
}

/** Runs for minutes while a show goes on: it gets only what nobody else needs of the computer. */
export async function runFfmpegConversion(
  conversion: FfmpegConversion,
  signal: AbortSignal,
  progress: (seconds: number) => void,
): Promise<void> {
  const program = await findFfmpegTool('ffmpeg');
  if (program === null) throw new Refusal(conversion.installMessage);
  let unfinished = '';
  try {
    await runProgram({
      program,
      arguments: [...conversion.arguments, '-progress', 'pipe:1', '-nostats', conversion.output],
      environment: null,
      folder: conversion.folder,
      priority: 'lowest',
      longestMs: LONGEST_MS,
      signal,
      hear(output) {
        const lines = (unfinished + output.toString('latin1')).split('\n');
        unfinished = lines.pop()?.slice(-MAX_UNFINISHED_LINE) ?? '';
        const microseconds = lines.findLast((line) => /^out_time_us=\d/.test(line))?.slice('out_time_us='.length);
        if (microseconds !== undefined) progress(Number.parseInt(microseconds, 10) / 1_000_000);
      },
    });
  } catch (cause) {
    throw await failureOf(cause, conversion);
  }
}

async function failureOf(cause: unknown, { folder, installMessage, decodeMessage }: FfmpegConversion) {
  if (!(cause instanceof ProgramError)) return cause;
  switch (cause.reason) {
    case 'not-started':
      return new Refusal(installMessage, { cause });
    case 'too-long':
      return new Refusal('Conversion exceeded 30 minutes.', { cause });
    case 'failed': {
      const { bavail, bsize } = await statfs(folder);
      // ffmpeg only says that it failed, and the files are not to blame.
      if (bavail * bsize < FULL_BYTES) return Object.assign(new Error('No space left.', { cause }), { code: 'ENOSPC' });
      return new Refusal(decodeMessage, { cause });
    }
    default:
      return cause;
  }
}
