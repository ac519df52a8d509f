export abstract class InputBlocker {
  abstract isInputBlocked(): boolean;
}
