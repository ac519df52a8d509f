import { quote } from '../core/templateEngine/literals';

/** An entry of a menu that is made while the app runs; it ends the step with a result. All members are expressions. */
export const stepButton = (caption: string, result: string, resultAddInfo: object) => ({
  enable: '',
  subCaption: '',
  icon: '',
  visible: '',
  click: '$root.step',
  caption: quote(caption),
  entryStyle: "'oneColumn'",
  attr: `{'data-mox-params': ${quote(JSON.stringify({ result, resultAddInfo }))}}`,
});

export type StepButton = ReturnType<typeof stepButton>;
