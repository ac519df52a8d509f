/*
 * Checks data bindings in a real browser, because their results depend on layout, focus, canvas
 * pixels and touch events. The tests show markup through the test page module, then drive it with
 * the mouse and keyboard of Playwright or with touch events built inside the page. Observables and
 * elements stay in the page behind handles, so later `evaluate` calls read the same objects that
 * the bindings work on. Where a result depends on loading images, frames or scrolling, the tests
 * poll for it instead of reading it once.
 */
import type { JSHandle, Page } from 'playwright-core';
import { describe } from 'vitest';
import { expect, pictureFile, test as plainTest } from './browserTest';

/**
 * A type only, erased at runtime: the module itself runs in the browser, and this gives the
 * callbacks of `evaluate` their types.
 */
type TestPage = typeof import('../../src/core/bindings/testing/testPage');

/**
 * The path is a plain string that the type checker does not compare with the type above, so both
 * must be changed together.
 */
const test = plainTest.extend('pages', ({ loadModule }) =>
  loadModule<TestPage>('src/core/bindings/testing/testPage.ts'),
);

test.override('contextOptions', { hasTouch: true });

/** A touch event, with the position of the finger and of another one that rests at the same time. */
type Touches = [type: string, x: number, y: number, restingX?: number, restingY?: number];

/**
 * Sends the events in order within one call, without a frame in between, and returns the result of
 * `dispatchEvent` for each. False means that a listener has prevented the default action, such as
 * scrolling the page.
 */
const touch = (element: JSHandle<Element>, ...events: Touches[]) =>
  element.evaluate((target, events) => {
    return events.map(([type, clientX, clientY, restingX, restingY]) => {
      // The finger keeps identifier 1 in all events of a sequence, so that a listener can
      // recognise it from one event to the next.
      const touches = [new Touch({ identifier: 1, target, clientX, clientY })];
      if (restingX !== undefined)
        touches.push(new Touch({ identifier: 2, target, clientX: restingX, clientY: restingY }));
      // A lifted finger is no longer on the screen: `touches` and `targetTouches` are then empty,
      // and its last position is found in `changedTouches` alone.
      const isOver = type === 'touchend' || type === 'touchcancel';
      const event = new TouchEvent(type, {
        touches: isOver ? [] : touches,
        targetTouches: isOver ? [] : touches,
        changedTouches: touches,
        bubbles: true,
        cancelable: true,
      });
      return target.dispatchEvent(event);
    });
  }, events);

describe('signature', () => {
  /** Shows a canvas of 600 x 300 pixels at half its size. Its content begins 15 pixels from the corner of the page. */
  const showCanvas = (pages: JSHandle<TestPage>) =>
    pages.evaluateHandle(({ showPage, observable }) => {
      const members = {
        picture: observable(''),
        length: observable(0),
        isEnabled: observable(true),
      };
      const { find, stepData } = showPage(
        `<canvas width="600" height="300" tabindex="-1" style="display: block; width: 300px; height: 150px;
           padding: 10px; border: 5px solid" data-bind="canvasPaint: { value: picture, validate: true },
           canvasPaintLength: length, enable: isEnabled"></canvas>
         <canvas id="copy" width="600" height="300" data-bind="canvasReadOnly: picture"></canvas>`,
        members,
      );
      const canvas = find<HTMLCanvasElement>('canvas');
      const copy = find<HTMLCanvasElement>('#copy');
      // Reads the alpha value of one pixel. An untouched canvas is transparent, so any value above
      // 0 is ink. Coordinates are canvas pixels: page point (65, 65) is (65 - 15) * 2 = 100 in
      // both directions.
      const hasInk = (x: number, y: number, shown = canvas) =>
        shown.getContext('2d')!.getImageData(x, y, 1, 1).data[3] > 0;
      return { ...members, canvas, copy, stepData, hasInk };
    });

  type Signature = Awaited<ReturnType<typeof showCanvas>>;

  // `isStored` compares the observable with the present content of the canvas, so it is false
  // while a line has been drawn but not yet written to `picture`.
  const getState = (signature: Signature) =>
    signature.evaluate(({ canvas, picture, length, stepData }) => ({
      length: length(),
      isStored: picture() === canvas.toDataURL('image/png'),
      isValid: stepData.allValid(),
      className: canvas.className,
    }));

  test('a line follows the finger, and is a valid signature if long enough', async ({ pages, page }) => {
    const signature = await showCanvas(pages);
    // Draws 100 page pixels to the right, split into `steps` mouse moves. The length counts these
    // moves and not the distance, so the number of steps decides whether the signature is long
    // enough.
    const draw = async (y: number, steps: number) => {
      await page.mouse.move(65, y);
      await page.mouse.down();
      await page.mouse.move(165, y, { steps });
      await page.mouse.up();
    };
    // Nine moves are one short of a valid signature, although the picture is already stored.
    await draw(65, 9);
    expect(await getState(signature)).toEqual({
      length: 9,
      isStored: true,
      isValid: false,
      className: 'data-invalid',
    });
    // The lengths of separate lines add up: one more move makes 9 + 1 = 10, the smallest valid
    // length here.
    await draw(90, 1);
    expect(await getState(signature)).toEqual({
      length: 10,
      isStored: true,
      isValid: true,
      className: 'data-valid',
    });
    // The lines run from x = 100 to 300 in canvas pixels, at y = 100 and y = 150. The first two
    // points lie on them, the next two just beyond the ends of the upper line, and the last one
    // between both lines.
    const ink = await signature.evaluate(({ hasInk }) =>
      [
        [200, 100],
        [200, 150],
        [90, 100],
        [310, 100],
        [200, 120],
      ].map(([x, y]) => hasInk(x, y)),
    );
    expect(ink).toEqual([true, true, false, false, false]);

    // Emptying the observable must also wipe the canvas and make the step invalid again.
    await signature.evaluate(({ picture }) => picture(''));
    expect(await getState(signature)).toMatchObject({ isValid: false, className: 'data-invalid' });
    expect(await signature.evaluate(({ hasInk }) => hasInk(200, 100))).toBe(false);
  });

  test('a tap draws nothing and is no signature', async ({ pages, page }) => {
    const signature = await showCanvas(pages);
    // The button goes down and up without a move in between, so no line arises and the observable
    // keeps its empty string.
    await page.mouse.click(100, 65);
    expect(await signature.evaluate(({ picture }) => picture())).toBe('');
  });

  test('a signature is stored even if the system cancels the touch', async ({ pages }) => {
    const signature = await showCanvas(pages);
    const canvas = await signature.evaluateHandle(({ canvas }) => canvas);
    // Twelve moves from x = 30 to x = 85. The cancelling event at 90 adds nothing, hence the
    // length of 12 below.
    const moves = Array.from({ length: 12 }, (_, index): Touches => ['touchmove', 30 + index * 5, 40]);
    const passed = await touch(canvas, ['touchstart', 20, 40], ...moves, ['touchcancel', 90, 40]);
    // Each event must have its default action prevented, or the page could scroll under the finger
    // while it signs.
    expect(passed).not.toContain(true);
    expect(await getState(signature)).toEqual({
      length: 12,
      isStored: true,
      isValid: true,
      className: 'data-valid',
    });
  });

  test('a hand that rests next to the canvas draws nothing', async ({ pages }) => {
    const signature = await showCanvas(pages);
    const ink = await signature.evaluate(({ canvas, hasInk }) => {
      // The hand lies over the canvas, but its touch began on the body. It comes first in
      // `touches`, so code that simply took the first entry would follow the hand instead of the
      // finger.
      const hand = new Touch({ identifier: 1, target: document.body, clientX: 200, clientY: 140 });
      for (const [type, x] of [
        ['touchstart', 65],
        ['touchmove', 165],
        ['touchend', 165],
      ] as const) {
        const finger = new Touch({ identifier: 2, target: canvas, clientX: x, clientY: 65 });
        const touches = [hand, finger];
        canvas.dispatchEvent(
          new TouchEvent(type, {
            touches,
            targetTouches: [finger],
            changedTouches: [finger],
            cancelable: true,
          }),
        );
      }
      // The first point is on the finger's line. The second is the position of the hand: (200 -
      // 15) * 2 = 370 and (140 - 15) * 2 = 250.
      return [hasInk(200, 100), hasInk(370, 250)];
    });
    expect(ink).toEqual([true, false]);
  });

  test('a stored signature is valid, and only the last one is shown', async ({ pages }) => {
    const signature = await showCanvas(pages);
    await signature.evaluate(({ picture }) => {
      const draw = (width: number, height: number) => {
        const canvas = Object.assign(document.createElement('canvas'), { width, height });
        canvas.getContext('2d')!.fillRect(0, 0, width, height);
        return canvas.toDataURL('image/png');
      };
      picture(draw(600, 20));
      // The second picture is set in a later task, when the first may still be loading. A late
      // first picture must not end up on the canvas beside or instead of the second.
      setTimeout(() => picture(draw(20, 300)));
    });
    // Pictures are centred. The last one covers x = 290 to 310 over the full height, so the first
    // two points have ink. The wide first one would cover y = 140 to 160 and colour (20, 150),
    // which must stay empty.
    const readInk = () =>
      signature.evaluate(({ hasInk }) => [hasInk(300, 10), hasInk(300, 150), hasInk(20, 150)]);
    await expect.poll(readInk).toEqual([true, true, false]);
    await expect.poll(() => getState(signature)).toMatchObject({ isValid: true, className: 'data-valid' });
  });

  test('a disabled canvas gets the focus, but nobody can draw on it', async ({ pages, page }) => {
    const signature = await showCanvas(pages);
    await signature.evaluate(({ isEnabled }) => isEnabled(false));
    await page.mouse.move(65, 65);
    await page.mouse.down();
    await page.mouse.move(165, 65, { steps: 20 });
    await page.mouse.up();
    // The `tabindex` of -1 lets a click focus the canvas, and disabling it must not change that.
    // The twenty moves leave the length at 0.
    const { length, isFocused } = await signature.evaluate(({ length, canvas }) => ({
      length: length(),
      isFocused: document.activeElement === canvas,
    }));
    expect([length, isFocused]).toEqual([0, true]);
  });

  test('a line that leaves the canvas is stored, and continues when it returns', async ({ pages, page }) => {
    const signature = await showCanvas(pages);
    await page.mouse.move(200, 80);
    await page.mouse.down();
    await page.mouse.move(250, 80);
    // With padding and border the canvas is 330 pixels wide, so x = 390 is outside. Leaving stores
    // the line without adding to its length.
    await page.mouse.move(390, 80);
    expect(await getState(signature)).toMatchObject({ length: 1, isStored: true });
    // The button is still down. The two moves back inside add just one to the length, because the
    // line starts afresh where the mouse enters. It is not stored until the mouse leaves again.
    await page.mouse.move(250, 120);
    await page.mouse.move(200, 120);
    expect(await getState(signature)).toMatchObject({ length: 2, isStored: false });
    await page.mouse.move(390, 120);
    await page.mouse.up();
    // The button is up now, so these moves across the canvas must not draw.
    await page.mouse.move(200, 40, { steps: 5 });
    expect(await getState(signature)).toMatchObject({ length: 2, isStored: true });
  });
});

describe('photo', () => {
  /**
   * Shows a photo of 400 x 200 pixels in an element that is 200 pixels wide. `getView` returns its scale and its
   * offset.
   */
  const showPhoto = async (pages: JSHandle<TestPage>) => {
    // At scale 1 the photo fills the width and is 100 pixels high. The tall paragraph makes the
    // page scrollable, so that a test can notice if a gesture scrolls it by mistake.
    const photo = await pages.evaluateHandle(({ showPage, observable }) => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 400, height: 200 });
      const source = observable(canvas.toDataURL('image/png'));
      const { find } = showPage(
        '<div style="width: 200px" data-bind="imageZoom: source"></div><p style="height: 5000px"></p>',
        { source },
      );
      return { source, frame: find('div'), image: find<HTMLImageElement>('img') };
    });
    /** Returns the scale and the offset of the photo in the next frame. */
    const getView = async () => {
      // Waits for the next animation frame before reading the style, then takes the numbers from
      // the transform, rounded to one decimal.
      const transform = await photo.evaluate(
        ({ image }) =>
          new Promise<string>((show) => requestAnimationFrame(() => show(image.style.transform))),
      );
      return (transform.match(/-?[\d.]+/g) ?? []).map((part) => Math.round(Number(part) * 10) / 10);
    };
    // The transform is there only after the photo has been loaded and laid out, so no test may
    // send events before this.
    await expect.poll(getView).toEqual([1, 0, 0]);
    return { photo, getView, frame: await photo.evaluateHandle(({ frame }) => frame) };
  };

  test('fingers enlarge and move a photo, but never beyond its edges', async ({ pages }) => {
    const { photo, frame, getView } = await showPhoto(pages);
    expect(await photo.evaluate(({ frame }) => [frame.clientWidth, frame.clientHeight])).toEqual([200, 100]);

    // In its original size, the photo does not move, and the finger scrolls the page.
    expect(await touch(frame, ['touchstart', 50, 50], ['touchmove', 20, 20], ['touchend', 20, 20])).toEqual([
      true,
      true,
      false,
    ]);
    await expect.poll(getView).toEqual([1, 0, 0]);

    // The distance between the fingers grows from 40 to 80, which doubles the scale. Offsets count
    // in unscaled pixels: the middle (100, 50) stays in place because 2 * (100 - 50) = 100 and 2 *
    // (50 - 25) = 50.
    await touch(frame, ['touchstart', 80, 50, 120, 50], ['touchmove', 60, 50, 140, 50], ['touchend', 0, 0]);
    await expect.poll(getView).toEqual([2, -50, -25]);
    // The finger moves by (-20, -10). At scale 2 this is (-10, -5) in unscaled pixels, so the
    // offset goes from (-50, -25) to (-60, -30).
    const moved = await touch(frame, ['touchstart', 50, 50], ['touchmove', 30, 40], ['touchend', 30, 40]);
    expect(moved[1]).toBe(false);
    await expect.poll(getView).toEqual([2, -60, -30]);
    // A far too long drag stops at the edges: at scale 2 half of the photo is visible, so the
    // offset ends at -200 / 2 and -100 / 2.
    await touch(frame, ['touchstart', 150, 90], ['touchmove', -500, -500], ['touchend', 0, 0]);
    await expect.poll(getView).toEqual([2, -100, -50]);
    // The fingers spread from 20 to 200 pixels, which would make the scale 2 * 10 = 20. It is
    // limited to 5.
    await touch(frame, ['touchstart', 90, 50, 110, 50], ['touchmove', 0, 50, 200, 50], ['touchend', 0, 0]);
    await expect.poll(async () => (await getView())[0]).toBe(5);
  });

  test('the mouse zooms and moves a photo, and a new photo gets its own height', async ({ pages, page }) => {
    const { photo, getView } = await showPhoto(pages);
    await page.mouse.move(100, 50);
    // Zooms around the mouse at (100, 50). The scale is about 1.33, so the offset is 100 / 1.33 -
    // 100, or about -24.9.
    await page.mouse.wheel(0, -120);
    await expect.poll(getView).toEqual([1.3, -24.9, -12.4]);
    // Dragging by 10 pixels moves the offset by 10 / 1.33, about 7.5, to -17.4. The later move
    // without a button must leave it there.
    await page.mouse.down();
    await page.mouse.move(110, 50, { steps: 2 });
    await page.mouse.up();
    await page.mouse.move(10, 10, { steps: 2 });
    await expect.poll(getView).toEqual([1.3, -17.4, -12.4]);
    // Zooming out ends at scale 1 with no offset, however far the wheel turns, and the page itself
    // must not scroll.
    await page.mouse.wheel(0, 1200);
    await expect.poll(getView).toEqual([1, 0, 0]);
    expect(await page.evaluate(() => scrollY)).toBe(0);

    await photo.evaluate(({ source }) => {
      source(Object.assign(document.createElement('canvas'), { width: 100, height: 100 }).toDataURL());
    });
    // A square photo in a frame 200 pixels wide needs a height of 200 instead of 100.
    await expect.poll(() => photo.evaluate(({ frame }) => frame.clientHeight)).toBe(200);
  });

  test('a photo from a hidden page is laid out when the page is shown', async ({ pages }) => {
    const { photo } = await showPhoto(pages);
    await photo.evaluate(({ frame, source }) => {
      frame.style.display = 'none';
      source(Object.assign(document.createElement('canvas'), { width: 100, height: 100 }).toDataURL());
    });
    // Waits until the new photo is decoded while its frame is still hidden and has no width. The
    // layout must therefore follow from showing the frame, not from the loading of the photo.
    await photo.evaluate(({ image }) => image.decode());
    await photo.evaluate(({ frame }) => {
      frame.style.display = '';
    });
    await expect.poll(() => photo.evaluate(({ frame }) => frame.clientHeight)).toBe(200);
  });
});

describe('focus', () => {
  test('Tab and Enter go to the next field or button, but do not press it', async ({ pages, page }) => {
    const focused = () => page.evaluate(() => document.activeElement?.id);
    const clicked = await pages.evaluateHandle(({ showPage }) => {
      const clicked: string[] = [];
      showPage(
        `<input id="a" data-bind="enterNext: true"><span><a href="#">link</a></span>
         <input id="b" data-bind="enterTo: 'target'"><input id="c">
         <button id="d" class="target" data-bind="click: onClick">d</button>
         <input id="e" data-bind="enterNext: true"><button id="f" data-bind="click: onClick">f</button>
         <input id="g" data-bind="enterNext: true">`,
        { onClick: (_: unknown, event: Event) => clicked.push((event.target as Element).id) },
      );
      return clicked;
    });
    const visited: unknown[] = [];
    // Tab on `a` skips the link, Enter on `b` jumps over `c` to the element with the class
    // `target`, and `e` leads to a button. `g` is the last field and keeps the focus.
    for (const [start, key] of [
      ['a', 'Tab'],
      ['b', 'Enter'],
      ['e', 'Enter'],
      ['g', 'Enter'],
    ]) {
      await page.focus(`#${start}`);
      await page.keyboard.press(key);
      visited.push(await focused());
    }
    expect(visited).toEqual(['b', 'd', 'f', 'g']);
    // Enter also presses a focused button, so the key that moves the focus to `d` or `f` must not
    // click it as well.
    expect(await clicked.jsonValue()).toEqual([]);
  });

  test('a binding reports when the focus enters or leaves a group of fields', async ({ pages, page }) => {
    const calls = await pages.evaluateHandle(({ showPage }) => {
      const calls: string[] = [];
      showPage(
        `<div tabindex="0" id="box" data-bind="focus: { in: function () { calls.push('in') },
           out: function () { calls.push('out') } }"><input id="a"></div><input id="b" data-bind="autofocus: true">
         <input id="c" value="text" data-bind="selectOnFocus: true">`,
        { calls },
      );
      return calls;
    });
    // Focusing the field inside the box counts as entering the group, and focusing one outside it
    // as leaving. Each is reported once.
    await page.focus('#a');
    await page.focus('#b');
    expect(await calls.jsonValue()).toEqual(['in', 'out']);
    await page.click('#c');
    const selected = await page.evaluate(() => String(getSelection()));
    expect(selected).toBe('text');
    // The `autofocus` binding must also react when its page is shown again, here by taking the
    // focus back from `c`.
    await page.evaluate(() => document.querySelector('.mox-page')?.dispatchEvent(new Event('pageshow')));
    expect(await page.evaluate(() => document.activeElement?.id)).toBe('b');
  });
});

describe('scrolling', () => {
  const scroll = (pages: JSHandle<TestPage>, start: number): Promise<void> =>
    pages.evaluate(({ showPage, observable }, start) => {
      // Starts as false, so that the binding scrolls only after the window has been moved to its
      // starting position.
      const isActive = observable(false);
      const spacer = '<p style="height: 3000px; margin: 0"></p>';
      showPage(`${spacer}<div style="height: 100px" data-bind="scrollIntoView: isActive"></div>${spacer}`, {
        isActive,
      });
      scrollTo(0, start);
      isActive(true);
    }, start);
  const readOffset = (page: Page) => page.evaluate(() => scrollY);

  // The window is 720 pixels high.
  const cases = [
    ['above', 5000, 3000],
    ['below', 0, 2380],
  ] as const;

  // The element covers 3000 to 3100. From 5000 it is above the window, and its top is aligned:
  // 3000. From 0 it is below, and its bottom is aligned: 3100 - 720 = 2380.
  test.for(cases)(
    'an element %s the window is scrolled to the nearest edge',
    async ([, start, end], { pages, page }) => {
      await scroll(pages, start);
      await expect.poll(() => readOffset(page)).toBe(end);
    },
  );

  describe('in a web view that does not report its version', () => {
    // Applies to this group alone. The same cases must end at the same offsets with a user agent
    // that names no browser version.
    test.override('contextOptions', { userAgent: 'Terminal' });

    test.for(cases)(
      'an element %s the window is scrolled to the nearest edge',
      async ([, start, end], { pages, page }) => {
        await scroll(pages, start);
        await expect.poll(() => readOffset(page)).toBe(end);
      },
    );
  });

  test('a page is scrolled to its former position when it is shown again', async ({ pages }) => {
    const offset = await pages.evaluate(async ({ showPage }) => {
      const { page, find } = showPage(
        `<div data-bind="scrollTo: 70" id="inner"><div class="mox-page-content" style="height: 100px; overflow: auto">
           <p style="height: 900px"></p></div></div>`,
      );
      // The event goes to the element with the binding, while the offset is applied to the
      // `mox-page-content` element inside it. That one can scroll by 900 - 100 = 800 pixels, so 70
      // is within reach.
      find('#inner').dispatchEvent(new Event('pageshow'));
      await new Promise((resolve) => setTimeout(resolve));
      return page.querySelector('.mox-page-content')?.scrollTop;
    });
    expect(offset).toBe(70);
  });
});

test('barcodes and a combobox are drawn', async ({ pages, page }) => {
  await pages.evaluate(({ showPage, press, observable }) => {
    const { find } = showPage(
      `<div style="padding: 16px">
         <div style="width: 150px; height: 150px; float: right" data-bind="qrcode: 'https://localhost/?a=1'"></div>
         <div style="width: 200px; height: 80px" data-bind="barcode: { format: 'CODE128', data: 'AB 123' }"></div>
         <div style="width: 70px; height: 70px" data-bind="barcode: { format: 'qrcode', data: 'AB 123' }"></div>
         <div data-bind="qrcode: undefined"></div><div data-bind="barcode: { format: 'EAN8' }"></div>
         <div data-bind="combobox: { data: names, placeholder: 'Name', onRemove: function () {}, filter: false }"></div>
       </div>`,
      {
        names: observable([
          'Anna Schmidt',
          'Bernd Maier',
          'a name that is much too long for one line of the list',
        ]),
      },
    );
    press(find('input'), 65);
    press(find('input'), 40);
  });
  // The natural width is 0 until an image has loaded, hence the polling. Exactly three entries are
  // expected, so the two bindings without data must not add an image.
  const areDrawn = () =>
    page.evaluate(() => Array.from(document.images, ({ naturalWidth }) => naturalWidth > 50));
  await expect.poll(areDrawn).toEqual([true, true, true]);
  // Writes a picture for looking at; no assertion compares it.
  await page.screenshot({ path: pictureFile('codes and combobox') });
});
