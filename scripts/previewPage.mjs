/**
 * An app that a driver uses may be open at the same address. What the preview puts into the storage of the browser would
 * reach it, so the preview has one of its own, which ends with the page.
 */
const OWN_STORAGE = `<script>
      (function () {
        function PageStorage() {}
        var has = Object.prototype.hasOwnProperty;
        PageStorage.prototype.getItem = function (name) {
          return has.call(this, name) ? this[name] : null;
        };
        PageStorage.prototype.setItem = function (name, text) {
          this[name] = String(text);
        };
        PageStorage.prototype.removeItem = function (name) {
          delete this[name];
        };
        Object.defineProperty(window, 'localStorage', { value: new PageStorage() });
      })();
    </script>
    <script>`;

/**
 * What is another one in the preview.
 * @type {[pattern: RegExp, replacement: string][]}
 */
const CHANGES = [
  [/<script>/, OWN_STORAGE],
  // Whatever edition it is.
  [/type: '[A-Z]+'/, "type: 'LIVECONFIG'"],
  // The database stays in memory.
  [/name: 'app'/, "name: 'preview'"],
  [/href="app\.js"/, 'href="preview.js"'],
  [/src="app\.js"/, 'src="preview.js"'],
];

/**
 * The page of the preview, made of the start page.
 * @param {string} startPage
 */
export function toPreviewPage(startPage) {
  let page = startPage;
  for (const [pattern, replacement] of CHANGES) {
    if (!pattern.test(page)) throw new Error(`The start page has no ${pattern} for the preview to replace`);
    page = page.replace(pattern, () => replacement);
  }
  return page;
}
