/**
 * Gives a class members that stand in files of their own; those of the class itself go first. `members` must belong to
 * nothing else.
 *
 * They stay where they are: with each one that is written into the prototype, the engine copies all that is there. For
 * the largest classes that took a third of the time in which the app is loaded.
 */
export function joinMembers(prototype: object, members: object): void {
  Object.setPrototypeOf(members, Object.getPrototypeOf(prototype));
  Object.setPrototypeOf(prototype, members);
}
