import { isDriveFull } from '../../machine/free-space.ts';
import { heardLines } from '../../machine/heard-lines.ts';
import { ProgramError, runProgram } from '../../machine/run-program.ts';
import { Refusal } from '../../shared/refusal.ts';
import { findFfmpegTool } from './find-executable.ts';

const LONGEST_MS = 30 * 60 * 1000;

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
  try {
    await runProgram({
      program,
      arguments: [...conversion.arguments, '-progress', 'pipe:1', '-nostats', conversion.output],
      environment: null,
      folder: conversion.folder,
      priority: 'lowest',
      longestMs: LONGEST_MS,
      signal,
      hear: heardLines((line) => {
        const [, microseconds] = /^out_time_us=(\d+)/.exec(line) ?? [];
        if (microseconds !== undefined) progress(Number(microseconds) / 1_000_000);
      }),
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
      // ffmpeg only says that it failed, and the files are not to blame.
      if (await isDriveFull(folder)) return Object.assign(new Error('No space left.', { cause }), { code: 'ENOSPC' });
      return new Refusal(decodeMessage, { cause });
    }
    default:
      return cause;
  }
}
