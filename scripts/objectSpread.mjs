/**
 * Replaces the function with which the compiler converts `{ ...a, b }` for old engines. The compiler's function copies
 * the descriptor of each member, which took a tenth of the start. Only getters and setters that are written into the
 * new object need that.
 *
 * @param {Record<PropertyKey, unknown>} target
 * @param {unknown[]} sources the objects to copy. Every second one contains members that are written out, such as `b`
 */
export default function objectSpread(target, ...sources) {
  for (let index = 0; index < sources.length; index++) {
    const source = sources[index];
    if (source == null) continue;
    const from = /** @type {Record<PropertyKey, unknown>} */ (Object(source));
    const isWritten = index % 2 === 1;
    const symbols = Object.getOwnPropertySymbols(from);
    const names =
      symbols.length > 0
        ? Reflect.ownKeys(from).filter((name) => isEnumerable(from, name))
        : Object.keys(from);
    for (const name of names) {
      const own = isWritten && Object.getOwnPropertyDescriptor(from, name);
      if (own && (own.get || own.set)) Object.defineProperty(target, name, own);
      // An assignment to "__proto__" would change the prototype instead of adding a member.
      else if (name in target)
        Object.defineProperty(target, name, {
          value: from[name],
          writable: true,
          enumerable: true,
          configurable: true,
        });
      else target[name] = from[name];
    }
  }
  return target;
}

/** @param {object} from @param {PropertyKey} name */
function isEnumerable(from, name) {
  return Object.prototype.propertyIsEnumerable.call(from, name);
}
