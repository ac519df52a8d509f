import { quote } from '../core/templateEngine/literals';

/** Returns a menu entry that ends the workflow step with a result. All its members are expressions. */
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
