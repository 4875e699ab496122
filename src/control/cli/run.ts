/*
 * Runs one command line from its words to the status the process ends with. `answer` parses the
 * line, settles help, version and completion on the spot, and only then reads the configuration,
 * makes a client and runs the command. Results go to `out`, errors and traces to `err`. Failures
 * arrive in two ways: thrown ones are caught in runCli, while a refusal that the host put into its
 * result is handled in `answer`.
 */
import { isRecord } from '../../shared/record.ts';
import { controlHomeAssistantTokenJson } from '../home-assistant.ts';
import { ControlError } from '../protocol.ts';
import { ControlClient, type HostReply } from './client.ts';
import { runCommand } from './commands.ts';
import { COMPLETION_SCRIPTS } from './completions/scripts.ts';
import { type CliSurroundings, readConfiguration } from './configuration.ts';
import { consequenceOf, hintOfRefusal, statusOfRefusal } from './failures.ts';
import { COMPLETION_SHELLS } from './grammar.ts';
import { helpFor } from './help.ts';
import { formatOutput, jsonText, plainText } from './output.ts';
import { parseCommandLine, splitOption } from './parse-command-line.ts';

export interface BuildRecord {
  readonly version: string;
  readonly commit: string;
  readonly buildDate: string;
}

export interface CliProcess extends CliSurroundings {
  readonly build: BuildRecord;
  readonly out: (text: string) => void;
  readonly err: (text: string) => void;
  readonly input: AsyncIterable<Uint8Array>;
  /** `out` leads to a terminal. */
  readonly isTerminal: boolean;
}

/** Runs one command line. Resolves with the status to end with. */
export async function runCli(words: readonly string[], cli: CliProcess): Promise<number> {
  // A first guess from the bare words, needed when parsing itself throws. `answer` corrects this
  // same object as it learns more, and the catch below reads whatever stands there by then.
  const output = { isJson: asksForJson(words) };
  try {
    return await answer(words, cli, output);
  } catch (fault) {
    // Faults of other kinds get a general sentence, so their own messages don't reach the user.
    const error =
      fault instanceof ControlError
        ? fault
        : new ControlError('adapter-failed', 'The local control request could not be completed.');
    const { status, hint } = consequenceOf(error);
    const { code, message } = error;
    // JSON.stringify leaves out a hint that is undefined, so the key is then missing.
    if (output.isJson) cli.err(`${jsonText({ ok: false, error: { code, message, hint } })}\n`);
    else cli.err(errorText(message, hint));
    return status;
  }
}

/** `output`: failures are told in the format that was known by then. */
async function answer(words: readonly string[], cli: CliProcess, output: { isJson: boolean }): Promise<number> {
  const line = parseCommandLine(words);
  const { path, node, values, operands } = line;
  // The configuration may still choose JSON; until it is read, the options alone decide.
  output.isJson = values.get('-F') === 'json';
  if (values.has('-h')) {
    cli.out(helpFor(path, node));
    return 0;
  }
  if (values.has('-v')) {
    cli.out(output.isJson ? `${jsonText(cli.build)}\n` : versionText(cli.build));
    return 0;
  }
  // This stands before the configuration is read, so a broken file doesn't keep a shell from
  // getting its completions.
  if (path[0] === 'completion') {
    const shell = COMPLETION_SHELLS.find((known) => known === operands[0]);
    if (!shell) throw new ControlError('invalid-request', 'Choose bash, zsh, fish or powershell.');
    cli.out(COMPLETION_SCRIPTS[shell]);
    return 0;
  }

  const { profileFolder, endpoint, format } = await readConfiguration(values, cli);
  output.isJson = format === 'json';
  // -q wins when both are given.
  const isTraced = values.has('--verbose') && !values.has('-q');
  const trace = (message: string) => {
    if (isTraced) cli.err(`melvane-cli: ${message}\n`);
  };
  const client = new ControlClient({ profileFolder, endpoint, trace });
  const reply = await runCommand({ ...line, client, input: cli.input });

  // The request itself went well here, but its result says `ok: false`, as with a conflict of
  // revisions. Without this check it would be printed as a success with status 0.
  const refused = isRecord(reply) && isRecord(reply.result) && reply.result.ok === false ? reply.result : null;
  if (refused) {
    const sentence = refused.message ?? refused.error ?? 'The host rejected the operation.';
    if (output.isJson) cli.err(`${jsonText(reply)}\n`);
    else cli.err(errorText(String(sentence), hintOfRefusal(refused.code)));
    return statusOfRefusal(refused.code);
  }
  // The text for this option is made from the instance and the result by its own function; the
  // chosen format has no say in it.
  if (values.has('--include-token')) {
    const { instance, result } = reply as HostReply;
    cli.out(`${controlHomeAssistantTokenJson(instance, result)}\n`);
    return 0;
  }
  // NO_COLOR counts as soon as it is set, even to an empty text.
  const inColor = cli.isTerminal && cli.environment.NO_COLOR === undefined && !values.has('--no-color');
  cli.out(formatOutput(reply, format, inColor));
  return 0;
}

/**
 * The sentence may come from the host, so its line breaks are made visible and it stays on one
 * line. A hint gets the line below.
 */
function errorText(sentence: string, hint: string | undefined): string {
  return `Error: ${plainText(sentence)}\n${hint ? `${hint}\n` : ''}`;
}

function versionText({ version, commit, buildDate }: BuildRecord): string {
  return `melvane-cli ${version}\nCommit: ${commit}\nBuild date: ${buildDate}\n`;
}

/** Also when the line as a whole can't be understood. */
function asksForJson(words: readonly string[]): boolean {
  let isJson = false;
  // Words after "--" are operands, so a "--json" among them says nothing about the format.
  for (let position = 0; position < words.length && words[position] !== '--'; position++) {
    const [name, inline] = splitOption(words[position] ?? '');
    if (name === '--json') isJson = true;
    // Stepping over the value keeps it from being read as an option. The last word on the format
    // wins: "--json -F tsv" gives false.
    if (['-F', '--format', '--output'].includes(name)) isJson = (inline ?? words[++position]) === 'json';
  }
  return isJson;
}
