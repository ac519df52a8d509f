import { expect, test } from 'vitest';
import { TypedEventEmitter } from './events';

test('an emission reaches the listeners that were subscribed when it began', () => {
  const emitter = new TypedEventEmitter<number>();
  const calls: string[] = [];
  const leaving = emitter.event((value) => {
    calls.push(`leaving ${value}`);
    leaving.dispose();
    emitter.off(last);
    emitter.on((value) => calls.push(`new ${value}`));
  });
  const last = (value: number) => calls.push(`last ${value}`);
  emitter.on(last);
  emitter.on(last);
  emitter.emit(1);
  emitter.emit(2);
  expect(calls).toEqual(['leaving 1', 'last 1', 'last 1', 'new 2']);
});

test('a listener for one value gets only one, even if another listener emits again', () => {
  const emitter = new TypedEventEmitter<number>();
  const values: number[] = [];
  emitter.on((value) => value < 3 && emitter.emit(value + 1));
  emitter.event.once((value) => values.push(value));
  emitter.emit(1);
  emitter.emit(1);
  expect(values).toEqual([3]);
});

test('a pipe passes values to another emitter, and can convert them', () => {
  const source = new TypedEventEmitter<number>();
  const texts = new TypedEventEmitter<string>();
  const received: string[] = [];
  texts.on((text) => received.push(text));
  const pipe = source.event.pipe(texts, (value) => `no. ${value}`);
  source.emit(1);
  pipe.dispose();
  source.emit(2);
  expect(received).toEqual(['no. 1']);
});
