/**
 * Adds members from other files to a class. The members of the class itself take precedence. `members` must not be used
 * for anything else.
 *
 * The members are not copied into the prototype, because the engine copies all present members for each new one. For
 * the largest classes, that took a third of the time in which the app is loaded.
 */
export function applyMixin(prototype: object, members: object): void {
  Object.setPrototypeOf(members, Object.getPrototypeOf(prototype));
  Object.setPrototypeOf(prototype, members);
}
