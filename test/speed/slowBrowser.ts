import { execFileSync } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';

/** In milliseconds: of each four parts the browser works in one. */
const WORK = 3;
const REST = 3 * WORK;

/** All processes of the browser that uses this profile. */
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
      // It has ended.
    }
  }
}

/**
 * Does something while the whole browser runs at a quarter of its speed. The browser itself can slow down a page, but not
 * the workers beside it.
 */
export async function atQuarterSpeed<T>(profile: string, work: () => Promise<T>): Promise<T> {
  let isDone = false;
  const slowDown = async () => {
    while (!isDone) {
      // New pages bring new processes.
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
