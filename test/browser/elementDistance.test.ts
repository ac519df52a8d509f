import { expect, test } from './browserTest';

test('the side of an element that is nearest to a point is found, even on a scrolled page', async ({
  loadModule,
}) => {
  const module = await loadModule<typeof import('../../src/core/elementDistance')>(
    'src/core/elementDistance.ts',
  );
  const found = await module.evaluate(({ calcElementDistance }) => {
    document.body.innerHTML = `<div style="height: 5000px"><div id="box" style="box-sizing: content-box;
      position: absolute; left: 100px; top: 1000px; width: 180px; height: 80px; padding: 5px; border: 5px solid">`;
    window.scrollTo(0, 700);
    const box = document.getElementById('box') as HTMLElement;
    return [
      calcElementDistance(box, { x: 150, y: 1000 }),
      calcElementDistance(box, { x: 303, y: 1104 }),
      calcElementDistance(box, { x: 110, y: 1050 }, ['bottom', 'right']),
      calcElementDistance(box, { x: 299, y: 1050 }),
      calcElementDistance(box, { x: 300, y: 1050 }),
    ];
  });
  expect(found).toEqual([
    { distance: 0, side: 'top', inside: true },
    { distance: 5, side: 'bottom', inside: false },
    { distance: 50, side: 'bottom', inside: true },
    { distance: 1, side: 'right', inside: true },
    { distance: 0, side: 'right', inside: false },
  ]);
});
