// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { BackNavigation } from './backNavigation';

const historyStep = (go: () => void) =>
  new Promise((resolve) => {
    window.addEventListener('popstate', resolve, { once: true });
    go();
  });

test('every step back is passed to the app and does not leave the page', async () => {
  history.replaceState(null, '', '/app?user=1&State=old&x=2');
  let pages = 2;
  const navigation = new BackNavigation(() => pages > 0 && pages-- > 0);
  expect([location.search, history.state]).toEqual(['?user=1&State=2&x=2', 2]);

  for (const rest of [1, 0]) {
    await historyStep(() => history.back());
    expect([pages, history.state]).toEqual([rest, 2]);
  }
  await historyStep(() => history.back());
  await historyStep(() => undefined);
  expect([pages, history.state]).toEqual([0, 2]);

  history.pushState('foreign', '');
  navigation.keepPosition();
  expect(history.state).toBe(2);
});
