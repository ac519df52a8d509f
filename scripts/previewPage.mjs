/**
 * Gives the preview its own storage, which is lost when the page is closed. Otherwise, the preview would change the
 * data of a driver's app at the same address.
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
 * The differences between the preview and the start page.
 * @type {[pattern: RegExp, replacement: string][]}
 */
const CHANGES = [
  [/<script>/, OWN_STORAGE],
  // The start page can have the type of any app.
  [/type: '[A-Z]+'/, "type: 'LIVECONFIG'"],
  // A database with this name stays in memory.
  [/name: 'app'/, "name: 'preview'"],
  [/href="app\.js"/, 'href="preview.js"'],
  [/src="app\.js"/, 'src="preview.js"'],
];

/**
 * Returns the page of the preview.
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
