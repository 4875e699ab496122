import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';

interface Box {
  readonly program: string;
  readonly words: readonly string[];
}

/** An error box of the system's own, for when there is no browser to draw ours. Resolves when the user has closed it. */
export async function showSystemErrorBox(title: string, text: string): Promise<void> {
  console.error(`${title}\n${text}`);
  for (const { program, words } of possibleBoxes(title, text)) {
    const box = spawn(program, words, {
      stdio: 'ignore',
      windowsHide: true,
      env: { ...process.env, BOX_TITLE: title, BOX_TEXT: text },
    });
    try {
      await once(box, 'exit');
      return;
    } catch {
      // This desktop has another program for it, or none: then the error output must do.
    }
  }
}

function possibleBoxes(title: string, text: string): readonly Box[] {
  if (process.platform === 'win32') {
    const script = [
      'Add-Type -AssemblyName System.Windows.Forms',
      "[void][System.Windows.Forms.MessageBox]::Show($env:BOX_TEXT, $env:BOX_TITLE, 'OK', 'Error')",
    ];
    const folder = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'WindowsPowerShell', 'v1.0');
    return [{ program: join(folder, 'powershell.exe'), words: ['-NoProfile', '-Command', script.join('; ')] }];
  }
  if (process.platform === 'darwin') {
    const script = 'display alert (system attribute "BOX_TITLE") message (system attribute "BOX_TEXT") as critical';
    return [{ program: '/usr/bin/osascript', words: ['-e', script] }];
  }
  if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return [];
  return [
    { program: 'zenity', words: ['--error', '--no-markup', `--title=${title}`, `--text=${text}`] },
    { program: 'kdialog', words: [`--title=${title}`, '--error', text] },
  ];
}
