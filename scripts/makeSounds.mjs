/**
 * Creates the sounds of the app, `src/startPage/media/*.mp3`. It needs the encoder "lame". The files are stored with
 * the sources, so run this again only after a change.
 *
 * The sounds have no tones below 500 Hz, because engines are loud there and small loudspeakers are weak. They also
 * differ in rhythm, because pitch alone is hard to recognise in a noisy cab.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const SAMPLE_RATE = 44_100;
const LOUDEST = 0.9;

/** @typedef {(time: number, pitch: number, length: number) => number} Instrument */

const wave = (/** @type {number} */ turns) => Math.sin(2 * Math.PI * turns);
/** Fades a tone in and out, because it would begin and end with a click otherwise. */
const ramp = (/** @type {number} */ time, /** @type {number} */ length) =>
  Math.min(1, time / 0.004, (length - time) / 0.008);

/** @type {Record<'beep' | 'buzz' | 'bell' | 'click', Instrument>} */
const instruments = {
  beep: (time, pitch, length) => ramp(time, length) * (wave(pitch * time) + 0.3 * wave(3 * pitch * time)),
  buzz: (time, pitch, length) =>
    ramp(time, length) *
    [1, 2, 3, 4, 5, 6].reduce((sum, n) => sum + wave(n * pitch * time) / Math.sqrt(n), 0),
  bell: (time, pitch, length) =>
    ramp(time, length) *
    Math.exp((-4 * time) / length) *
    (wave(pitch * time) + 0.5 * wave(2 * pitch * time) + 0.3 * wave(3.01 * pitch * time)),
  // The noise is calculated without random numbers, so that the files are the same after every run.
  click: (time, pitch, length) =>
    Math.exp((-6 * time) / length) * wave(wave(time * pitch) * 1e4 * (1 + time)),
};

/** @type {Record<string, [instrument: keyof typeof instruments, pitch: number, start: number, length: number][]>} */
const sounds = {
  scanner_ok: [
    ['beep', 2000, 0, 0.06],
    ['beep', 2700, 0.06, 0.1],
  ],
  scanner_not_ok: [
    ['buzz', 520, 0, 0.16],
    ['buzz', 520, 0.24, 0.3],
  ],
  popup: [['bell', 1320, 0, 0.7]],
  new_message: [
    ['bell', 1050, 0, 0.35],
    ['bell', 1570, 0.16, 0.8],
  ],
  new_order: [0, 0.6].flatMap((start) => [
    ['beep', 1050, start, 0.12],
    ['beep', 1320, start + 0.14, 0.12],
    ['beep', 1570, start + 0.28, 0.2],
  ]),
  camera_shutter: [
    ['click', 3100, 0, 0.05],
    ['click', 2300, 0.09, 0.08],
  ],
};

/** @param {(typeof sounds)[string]} notes */
function render(notes) {
  const end = Math.max(...notes.map(([, , start, length]) => start + length));
  const samples = new Float32Array(Math.ceil(end * SAMPLE_RATE));
  for (const [instrument, pitch, start, length] of notes) {
    const first = Math.round(start * SAMPLE_RATE);
    for (let index = 0; index < length * SAMPLE_RATE; index++)
      samples[first + index] += instruments[instrument](index / SAMPLE_RATE, pitch, length);
  }
  const peak = samples.reduce((highest, sample) => Math.max(highest, Math.abs(sample)), 0);
  return Int16Array.from(samples, (sample) => (sample / peak) * LOUDEST * 0x7fff);
}

const folder = fileURLToPath(new URL('../src/startPage/media/', import.meta.url));
mkdirSync(folder, { recursive: true });
for (const [name, notes] of Object.entries(sounds)) {
  const format = ['-r', '-s', '44.1', '--bitwidth', '16', '-m', 'm'];
  const { status, stderr } = spawnSync(
    'lame',
    ['--quiet', ...format, '-b', '64', '-', `${folder}${name}.mp3`],
    {
      input: new Uint8Array(render(notes).buffer),
    },
  );
  if (status !== 0) throw new Error(`No sound ${name}: ${stderr ?? 'the encoder is missing'}`);
}
