/// <reference types="vite/types/importMeta.d.ts" />
import { expect, test } from 'vitest';

/**
 * Large classes combine operations from many files: `const operations = { ...activities, ...clock }`. Some also have
 * members of services, which `delegateMembers` adds. If two members had the same name, one would silently replace the
 * other.
 */
const sources = import.meta.glob<string>(['./**/*.ts', '!./**/*.test.ts'], {
  eager: true,
  query: '?raw',
  import: 'default',
});
const modules = import.meta.glob<Record<string, object>>(['./**/*.ts', '!./**/*.test.ts', '!./main.ts']);

const LIST = /^const operations = \{([^}]*)\};/gm;
const DELEGATING = /^delegateMembers\((\w+), /m;
const MEMBER = /^ {2}(?:(?:private|protected|readonly|static|async|get|set) )*(\w+)[!?]?(?:[:(<]| =)/gm;

/** Returns the object that a class file imports under this name. */
async function load(file: string, text: string, name: string): Promise<object> {
  const imported = new RegExp(`^import \\{([^}]*\\b${name}\\b[^}]*)\\} from '(\\.[^']+)';`, 'm').exec(text);
  if (!imported) throw new Error(`${file} joins ${name}, which it does not import`);
  const path = new URL(`${imported[2]}.ts`, `file:///${file}`).pathname.replace(/^\/(src\/)?/, './');
  return (await modules[path]!())[name]!;
}

const joining = Object.entries(sources).filter(([, text]) => text.search(LIST) >= 0);

test.each(joining)('the operations that %s combines have different names', async (file, text) => {
  const owners = new Map<string, string>();
  const twice: string[] = [];
  const add = (member: string, owner: string) => {
    if (owners.has(member)) twice.push(`${member}: ${owners.get(member)} and ${owner}`);
    owners.set(member, owner);
  };
  for (const [, lines] of text.matchAll(LIST))
    for (const [, name] of lines!.matchAll(/\.\.\.(\w+)/g))
      for (const member of Object.keys(await load(file, text, name!))) add(member, name!);
  const [, delegating] = DELEGATING.exec(text) ?? [];
  if (delegating) {
    // `delegateMembers` is called last, so its members are the next prototype of the class.
    const type = (await modules[file]!())[delegating] as new () => object;
    const delegated: object = Object.getPrototypeOf(type.prototype);
    for (const member of Object.getOwnPropertyNames(delegated)) add(member, 'delegateMembers');
  }
  const classBody = text.slice(text.search(/^(?:export )?(?:abstract )?class /m));
  const own = new Set(Array.from(classBody.matchAll(MEMBER), ([, member]) => member!));
  for (const member of own) add(member, 'the class');
  expect(twice).toEqual([]);
});

test('the classes that combine operations are found', () => {
  expect(joining.map(([file]) => file)).toContain('./model/webservice/webservice.ts');
});
