import { spawn } from 'node:child_process';
import { windowsPrograms } from './system-programs';

/** "Continuous", "system" and "display" in one number. It holds as long as the thread that has said it. */
const WINDOWS_REQUEST = `
  $signature = '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
  $power = Add-Type -Name Power -Namespace Loomwork -MemberDefinition $signature -PassThru
  [void]$power::SetThreadExecutionState(2147483651)
  [void][Console]::In.ReadToEnd()`;

const NAME = 'Qarro Loomwork';
const REASON = 'Its window is open';

/** Programs that ask the system to stay awake until their input ends: with this process, however that ends. */
const requests: Partial<Record<NodeJS.Platform, [program: string, ...args: string[]][]>> = {
  win32: [[windowsPrograms.powershell, '-NoProfile', '-Command', WINDOWS_REQUEST]],
  darwin: [['/usr/bin/caffeinate', '-di', '/bin/cat']],
  // GNOME hears only its own program.
  linux: [
    ['systemd-inhibit', '--what=idle', `--who=${NAME}`, `--why=${REASON}`, 'cat'],
    ['gnome-session-inhibit', '--inhibit', 'idle', '--app-id', NAME, '--reason', REASON, 'cat'],
  ],
};

/** A machine may be at work for hours while nobody touches the computer, with the window minimised. */
export function keepAwake(): void {
  for (const [program, ...args] of requests[process.platform] ?? []) {
    const request = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'], windowsHide: true });
    request.on('error', error => console.log('=> keep awake', program, String(error)));
    request.on('exit', code => console.log('=> keep awake', program, 'has ended', code));
    // It may be gone before anything is said to it.
    request.stdin.on('error', () => {});
  }
}
