/*
 * Registers two Knockout components, a check box and an option, and defines the template
 * components that place them on a page. Both share one view model and one template; they differ in
 * their icons and in the rules for being chosen and for reacting to a tap. Rendering only writes a
 * `component` binding with the parameters as expressions, and Knockout creates the view model from
 * them later. Registration happens when the module is loaded, so it has to be imported before such
 * a binding is applied.
 */
import {
  components,
  isWriteableObservable,
  type MaybeSubscribable,
  type Observable,
  observable,
  pureComputed,
  unwrap,
} from 'knockout';
import { parseDecimal } from '../../numbers';
import { type AttributeDescriptions, attribute, expression } from '../attributes';
import { createElement } from '../jsx';
import { quote, toColorClass } from '../literals';
import { Component, type ComponentDescription } from './component';

/** Each parameter is a value or an observable. */
type Params = Record<'value' | 'caption' | 'content' | 'enable', unknown> &
  Record<'color' | 'textColor', MaybeSubscribable<string>>;

/**
 * Registers the component for a check box or an option. Its icon shows whether it is chosen, and a tap changes that.
 */
function registerMark(
  name: string,
  icons: { on: string; off: string },
  createValue: (stored: Observable, content: unknown) => { isOn: () => boolean; toggle: () => void },
): void {
  // With `synchronous`, Knockout may render the component at once instead of in a later task, if
  // its definition is already loaded.
  components.register(name, {
    synchronous: true,
    viewModel: {
      createViewModel({ value, caption, content, color, textColor, enable }: Params) {
        // A writable observable is used directly, so a tap changes the view model. Any other value
        // is copied into a new observable: the mark still reacts to taps, but nothing outside sees
        // the change.
        const stored = isWriteableObservable(value) ? value : observable(unwrap(value));
        // The content is read once, so an observable content that changes later has no effect on
        // this mark.
        const { isOn, toggle } = createValue(stored as Observable, unwrap(content));
        // Read at each use, so the opacity follows an observable `enable`.
        const isEnabled = () => !!unwrap(enable);
        return {
          caption,
          color: pureComputed(() => toColorClass(unwrap(color))),
          textColor: pureComputed(() => toColorClass(unwrap(textColor))),
          // An object of flags, because a class name would replace the class for the colour.
          icon: pureComputed(() => ({ [icons.on]: isOn(), [icons.off]: !isOn() })),
          opacity: pureComputed(() => (isEnabled() ? 1 : 0.5)),
          // The check is needed because the lower opacity alone does not stop a tap.
          toggle: () => {
            if (isEnabled()) toggle();
          },
        };
      },
    },
    template: `
      <div>
        <div class="mox-text-vcenter" data-bind="click: toggle">
          <i class="mox-icon-xl" data-bind="class: color, css: icon, style: { opacity: opacity }"></i>
          <span style="padding-left: 0.5em;" data-bind="i18n: caption, class: textColor"></span>
        </div>
      </div>`,
  });
}

// Any truthy value counts as ticked, but a tap writes a boolean: a stored 1 becomes false, and
// then true.
registerMark('mox-checkbox', { on: 'mox_icons_marked_invers', off: 'mox_icons_not_marked' }, (isTicked) => ({
  isOn: () => !!isTicked(),
  toggle: () => isTicked(!isTicked()),
}));

/** Whether the option is chosen. If its content is a text such as "12,5", the stored value may be the number. */
const isChosen = (selected: unknown, content: unknown): boolean =>
  selected === content || (typeof selected === 'number' && selected === parseDecimal(content));

// Options that share one observable form a group: choosing one writes its content, and the others
// no longer match. A second tap writes the same content again, so an option cannot be unticked. A
// tap stores the content as it is: the number 12.5 marks the option "12,5", but after a tap the
// value is that text.
registerMark('mox-option', { on: 'mox_icons_marked', off: 'mox_icons_not_marked' }, (selected, content) => ({
  isOn: () => isChosen(selected(), content),
  toggle: () => selected(content),
}));

/**
 * Places a check box, bound to the expression in `value`.
 */
export class CheckBoxComponent extends Component {
  static getDescription(): ComponentDescription {
    return { type: 'mox-checkbox', icon: '@mat/check_box', list: 'advanced' };
  }

  /**
   * The default value `true` is a constant, so a new check box starts ticked and keeps its state
   * to itself until it is given an observable.
   */
  protected override describeOwnAttributes(): AttributeDescriptions {
    return {
      value: expression('data', undefined, 'true'),
      caption: expression('style', 'translation', "'caption'"),
      enable: expression('advanced', 'boolean', 'true'),
      color: attribute('style', 'color', 'blue'),
      textColor: attribute('style', 'color', 'default'),
    };
  }

  protected override renderElement(): HTMLElement {
    const { value, caption, color, textColor, enable, style } = this.getAttributes();
    // The colours are plain names and need quotes to become string literals in the binding. The
    // other parameters are already expressions, and quoting them would turn them into fixed texts.
    const params = { value, caption, color: quote(color), textColor: quote(textColor), enable };
    const component = { name: "'mox-checkbox'", params };
    return createElement('div', { style, 'data-bind': this.getBindings({ component }) });
  }
}

/**
 * Places one choice of a group. `value` is what the group shares, and `content` is what this
 * option stores in it.
 */
export class OptionComponent extends Component {
  static getDescription(): ComponentDescription {
    return { type: 'mox-option', icon: '@mat/radio_button_checked', list: 'advanced' };
  }

  protected override describeOwnAttributes(): AttributeDescriptions {
    return {
      value: expression('data'),
      content: expression('data', 'string', "''"),
      caption: expression('style', 'translation', "'caption'"),
      color: attribute('style', 'color', 'blue'),
      textColor: attribute('style', 'color', 'default'),
      enable: expression('advanced', 'boolean', 'true'),
    };
  }

  protected override renderElement(): HTMLElement {
    const { value, caption, content, color, textColor, enable, style } = this.getAttributes();
    const params = { value, caption, content, color: quote(color), textColor: quote(textColor), enable };
    // The component's name is an expression as well, hence the inner quotes. It has to match the
    // name given to `registerMark`.
    const component = { name: "'mox-option'", params };
    return createElement('div', { style, 'data-bind': this.getBindings({ component }) });
  }
}
