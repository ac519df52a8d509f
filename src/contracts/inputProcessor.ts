export interface InputCheck {
  valid: boolean;
  /** The input after the filter of the definition. */
  filtered: string;
}

/** Checks what is typed or scanned against the definitions of input data. */
export abstract class InputProcessor {
  /**
   * @param params values by name, for bounds such as `{ max: { param: 'limit' } }` in the definition
   * @param filter whether the text is cleaned before it is checked
   */
  abstract checkKeyboardInput(
    text: string,
    dataDefinition?: string,
    params?: object,
    filter?: boolean,
  ): InputCheck;
  abstract checkScannerInput(text: string, dataDefinition: string): InputCheck;
  /** Returns the name of the screen keyboard for a field. */
  abstract getKeyboardSelector(dataDefinition: string): string | undefined;
  /** The value of a field's attribute "inputmode". */
  abstract getInputMode(dataDefinition: string): string | undefined;
}
