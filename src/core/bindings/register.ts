/*
 * Makes the app's bindings known to Knockout and extends its binding syntax. The table maps the
 * names in markup to handlers, and `registerBindings` copies them into the global
 * `bindingHandlers`, where Knockout looks up each name. This has to happen before any template is
 * prepared or bound, because Knockout silently skips a binding whose name it does not know.
 */
import { type BindingHandler, bindingHandlers, expressionRewriting } from 'knockout';
import { allowNext } from './allowNext';
import { arrowDown } from './arrowDown';
import { arrowUp } from './arrowUp';
import { autofocus } from './autofocus';
import { barcode } from './barcode';
import { bindCamera } from './bindCamera';
import { cameraTrigger } from './cameraTrigger';
import { canvasPaint } from './canvasPaint';
import { canvasReadOnly } from './canvasReadOnly';
import { changeCheckboxColor } from './changeCheckboxColor';
import { checkedTextInput } from './checkedTextInput';
import { clickedIn } from './clickedIn';
import { color } from './color';
import { combobox } from './combobox';
import { computed } from './computed';
import { datalist } from './datalist';
import { dialogSound } from './dialogSound';
import { dynhtml } from './dynhtml';
import { enable } from './enable';
import { enter } from './enter';
import { enterNext } from './enterNext';
import { enterTo } from './enterTo';
import { execute } from './execute';
import { focus } from './focus';
import { i18n } from './i18n';
import { imageZoom } from './imageZoom';
import { callOnOwner, installNamespaces } from './markupExtensions';
import { numericValue } from './numericValue';
import { qrcode } from './qrcode';
import { scrollIntoView } from './scrollIntoView';
import { scrollTo } from './scrollTo';
import { selectOnFocus } from './selectOnFocus';
import { spinbox } from './spinbox';
import { stepClick } from './stepClick';
import { nameBindingsInUpdateErrors } from './updateErrors';
import { virtualForeach } from './virtualForeach';
import { visible } from './visible';

/**
 * The app's bindings, by the names that templates and settings use. `enable` and `visible` replace Knockout's own ones.
 */
const handlers: Record<string, BindingHandler> = {
  i18n,
  color,
  focus,
  enter,
  enterTo,
  enterNext,
  arrowUp,
  arrowDown,
  canvasPaint,
  canvasReadOnly,
  imageZoom,
  computed,
  allowNext,
  checkedTextInput,
  scrollTo,
  execute,
  changeCheckboxColor,
  bindCamera,
  cameraTrigger,
  autofocus,
  selectOnFocus,
  spinbox,
  stepClick,
  numericValue,
  dialogSound,
  dynhtml,
  qrcode,
  barcode,
  datalist,
  enable,
  combobox,
  __cb__clickedIn: clickedIn,
  scrollIntoView,
  visible,
  'virtual-foreach': virtualForeach,
};

export function registerBindings(): void {
  // Entries with the same name are overwritten, which is how `enable` and `visible` take the place
  // of the built-in ones.
  Object.assign(bindingHandlers, handlers);
  // These two keep Knockout's handlers and only gain a preprocessing step. With it, `click:
  // entry.open` calls `open` with `entry` as `this`; otherwise `this` would be the view model.
  for (const name of ['click', 'submit']) Object.assign(bindingHandlers[name], { preprocess: callOnOwner });
  // As for `foreach`, Knockout reports an error if this binding is in a template that it binds as text, because it
  // would not work there.
  Object.assign(expressionRewriting.bindingRewriteValidators, { 'virtual-foreach': false });
  // Needed for names such as `event.pageactive` and `attr.title`, whose handlers are created at
  // their first lookup. Each call wraps `ko.getBindingHandler` once more, so one call is enough.
  installNamespaces();
  nameBindingsInUpdateErrors();
}
