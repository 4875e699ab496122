/*
 * Maps each supported shell to the text of its completion script, imported raw as a string.
 */
import type { CompletionShell } from '../grammar.ts';
import zsh from './_melvane-cli?raw';
import bash from './melvane-cli.bash?raw';
import fish from './melvane-cli.fish?raw';
import powershell from './melvane-cli.ps1?raw';

export const COMPLETION_SCRIPTS: Readonly<Record<CompletionShell, string>> = { bash, zsh, fish, powershell };
