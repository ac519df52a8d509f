/** The browser behaves like others here. */
import { runSql } from './appDatabase';
import { expect, test } from './browserTest';

/** On the first screen. */
const FIRST_TEXT = "By using the app 'Morvell'";

test('where only workers write files, they outlive the page, and a database of no use does not block the app', async ({
  openApp,
  page,
}) => {
  await page.addInitScript(() => {
    delete (FileSystemFileHandle.prototype as { createWritable?: unknown }).createWritable;
  });
  await openApp();
  await page.getByText(FIRST_TEXT).waitFor();
  const found = await page.evaluate(async () => {
    const file = window.mox.platform.file!;
    const uri = 'file:///data/a/b.txt';
    for (const data of ['a long text', 'Größe']) await file.writeFile({ uri, encoding: 'utf-8', data });
    const names = (await file.readDirectory({ uri: 'file:///data/a' })).map(({ name }) => name);
    return [names, await file.readFile({ uri, encoding: 'utf-8' })];
  });
  expect(found).toEqual([['b.txt'], 'Größe']);

  await runSql(page, 'UPDATE database_info SET version = 9999');
  await page.reload();
  await page.getByText('Checks that were not sent yet may be missing.').waitFor();
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByText(FIRST_TEXT).waitFor();
});
