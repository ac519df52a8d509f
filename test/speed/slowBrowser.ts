import { execFileSync } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';

/**
 * The browser works for WORK milliseconds, and then stands still for REST milliseconds: that is a quarter of its speed.
 */
const WORK = 3;
const REST = 3 * WORK;

/** Returns the ids of all processes of the browser with this profile. */
function findProcesses(profile: string): number[] {
  try {
    return execFileSync('pgrep', ['-f', profile], { encoding: 'utf8' }).trim().split('\n').map(Number);
  } catch {
    return [];
  }
}

async function waitUntil(time: number): Promise<void> {
  while (performance.now() < time) await sleep(1);
}

function signal(processes: number[], name: NodeJS.Signals): void {
  for (const id of processes) {
    try {
      process.kill(id, name);
    } catch {
      // The process has ended.
    }
  }
}

/**
 * Does some work while the whole browser runs at a quarter of its speed. The browser itself could only slow down the
 * page, but not its workers.
 */
export async function atQuarterSpeed<T>(profile: string, work: () => Promise<T>): Promise<T> {
  let isDone = false;
  const slowDown = async () => {
    while (!isDone) {
      // New pages start new processes.
      const processes = findProcesses(profile);
      for (let part = 0; part < 10 && !isDone; part++) {
        signal(processes, 'SIGSTOP');
        await waitUntil(performance.now() + REST);
        signal(processes, 'SIGCONT');
        await waitUntil(performance.now() + WORK);
      }
    }
  };
  const slowing = slowDown();
  try {
    return await work();
  } finally {
    isDone = true;
    await slowing;
  }
}
