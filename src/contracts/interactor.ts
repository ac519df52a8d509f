export abstract class Interactor {
  /** Runs the callback as if the user had touched the screen, so that a focus may open the keyboard. */
  abstract interact(callback: () => void): void;
}
