/**
 * Adds members from other files to a class. The members of the class itself take precedence. The object `members` must
 * not be used for anything else, because it becomes a prototype.
 *
 * The members are not copied into the existing prototype, because the engine copies all present members whenever one is
 * added. For the largest classes, that took a third of the time in which the app is loaded.
 */
export function applyMixin(prototype: object, members: object): void {
  Object.setPrototypeOf(members, Object.getPrototypeOf(prototype));
  Object.setPrototypeOf(prototype, members);
}
