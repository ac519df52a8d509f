/*
 * Registers the templates of the demo: the menu, a question, a remark and a message. The first
 * three are HTML texts put into a common frame with header and footer, while the message is built
 * from components. The bindings in them call step, next and prev of the view model, which moves
 * the workflow.
 */
import { registerTemplate, registerTsxTemplate } from '../../../src/core/userPackage';
import { registerSharedTemplates } from '../../../src/packages/shared/templates';

/**
 * The caption is a whole binding attribute and not a plain text, so a page can bind it to the view
 * model or to a constant. Content and footer are inserted as HTML without escaping.
 */
const frame = (caption: string, content: string, footer = ''): string => `
  <span data-mox-template-def="header-caption" ${caption}></span>
  <div data-mox-include="modules/header"></div>
  <div class="mox-page-content">${content}</div>
  <div data-mox-template-def="footer-navbar">${footer}</div>
  <div data-mox-include="modules/footer"></div>`;

const back = '<a data-bind="click: $root.prev">Back</a>';
const ok = '<a data-bind="click: $root.next, enable: $root.viewAllowNext($element)">OK</a>';
/**
 * An expression that is evaluated in the page for the element of the binding, so one template can
 * serve steps with different parameters.
 */
const stepParams = 'getViewStepData($element).stepParams';

export function registerDemoTemplates(): void {
  registerSharedTemplates();

  const menu = `
    <p>The app is ready. Lights: <b data-bind="text: lights"></b>, remark: <b data-bind="text: remark"></b></p>
    <div data-bind="foreach: menu.entries">
      <a class="mox-btn" data-bind-class="click: $data.click, enable: $data.enable, i18n: $data.caption"></a>
    </div>`;
  registerTemplate('demo/menu', `<div>${frame('data-bind-class="i18n: menu.caption"', menu)}</div>`);

  const question = `
    <p data-bind="text: ${stepParams}.question"></p>
    <a class="mox-btn" data-bind="click: function () { $root.step('yes', ${stepParams}.index) }">Yes</a>
    <a class="mox-btn" data-bind="click: function () { $root.step('no') }">No</a>`;
  registerTemplate('demo/question', `<div>${frame(`data-bind="text: 'Lights'"`, question, back)}</div>`);

  const remark = `
    <label>What did you see? <input class="mox-edit" data-bind="value: text, valueUpdate: 'input'"></label>`;
  // The trimmed text is the condition for going on. Three spaces become an empty string, which is
  // false and keeps the OK link disabled, while "mirror bent" enables it.
  registerTemplate(
    'demo/remark',
    `<div data-bind="allowNext: text().trim()">${frame(`data-bind="text: 'Remark'"`, remark, back + ok)}</div>`,
  );

  // This template consists of components. A configuration can also contain such templates.
  registerTsxTemplate('templates/demo/message', {
    default: (create) =>
      create(
        'mox-page',
        { caption: "'Check'" },
        create('mox-text', { text: `${stepParams}.text` }),
        create('mox-button', { caption: "'Go on'", click: '$root.next' }),
      ),
  });
}
