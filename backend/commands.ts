/** Commands for developers, such as `curl localhost:8080/tours --json '{"remove":"T4711-4"}'`. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { pushes as knownPushes } from '../src/application/pushes';
import type { BackendState } from './operation';
import type { Pushes } from './pushes';
import { invalid, Refusal } from './refusal';

type Body = Record<string, unknown>;
type Command = (body: Body) => void;

/**
 * Empty texts do not count, so a command cannot get an empty id, subject or message.
 */
const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** Returns the commands by their paths. */
export function createCommands(
  { dispatcher, mailbox }: BackendState,
  pushes: Pushes,
): ReadonlyMap<string, Command> {
  // Each command checks its body first and throws a Refusal before it changes or sends anything.
  // `runCommand` turns that into an answer with status 400.
  return new Map<string, Command>([
    [
      '/push',
      ({ RecType, ...record }) => {
        if (!isText(RecType) || !knownPushes.has(RecType))
          throw invalid(`RecType has to be one of ${[...knownPushes.keys()].join(', ')}`);
        pushes.push({ ...record, RecType });
      },
    ],
    [
      '/messages',
      ({ Subject, Message }) => {
        if (!isText(Subject) || !isText(Message)) throw invalid('A message has a Subject and a Message');
        // The message has to be in the mailbox before the push tells devices about it, or they
        // could ask too early.
        mailbox.write(Subject, Message);
        pushes.push({ RecType: 'MESSAGE' });
      },
    ],
    [
      '/tours',
      (change) => {
        // {"addPickup":4711} is refused here, because the id is a number. An empty object passes,
        // as `every` holds for an empty list, and is left to the dispatcher to refuse.
        if (!Object.values(change).every(isText)) throw invalid('A change names a task by its id');
        dispatcher.change(change as Record<string, string>);
      },
    ],
  ]);
}

function parse(body: string): Body {
  let value: unknown;
  try {
    value = JSON.parse(body);
  } catch (error) {
    throw invalid(`This is no JSON: ${(error as Error).message}`);
  }
  // `typeof` also yields "object" for null and arrays, so both are excluded by hand. Without this,
  // destructuring null in a command would throw a TypeError instead of a Refusal.
  if (typeof value !== 'object' || value === null || Array.isArray(value))
    throw invalid('The JSON has to be an object');
  return value as Body;
}

/**
 * Runs a command. The request has to contain JSON, because other websites cannot send JSON to this address without
 * permission.
 */
export async function runCommand(command: Command, request: IncomingMessage, response: ServerResponse) {
  // The comparison is exact: a type with a charset behind it gets 415 as well.
  if (request.headers['content-type'] !== 'application/json') {
    response.writeHead(415).end('The content type has to be application/json, as "curl --json" has it\n');
    return;
  }
  try {
    command(parse(await text(request)));
    response.writeHead(204).end();
  } catch (error) {
    // Only refusals are explained to the caller. Other errors go on to the server, which logs them
    // and drops the connection.
    if (!(error instanceof Refusal)) throw error;
    response.writeHead(400).end(`${error.message}\n`);
  }
}
