/**
 * The markup of a combobox. The binding replaces the names between "$$". Because of `tabindex="-1"`, the cursor of the
 * hardware keys skips the frame around the input. Otherwise, it would never reach the input itself.
 */
export const comboboxTemplate = `
<div class="mox-combobox" data-bind="event: { keydown: onKeyPress }">
  <div class="mox-combobox-field" tabindex="-1" data-bind="click: onInputClick">
    <input class="mox-edit" $$readOnly$$ data-bind="attr: { type: opInputType },
      i18n: '[placeholder]' + (opPlaceholder() || ''), $$inputBinding$$, valueUpdate: 'input', enable: opEnable,
      style: opInputStyle, hasFocus: inputFocus">
    <i class="mox_icons_expanded"></i>
  </div>
  <!-- ko if: loaded -->
  <div class="dropdown-menu" data-bind="visible: visible() && data().length > 0, __cb__clickedIn: visible, foreach: data">
    <div class="mox-combobox-row" data-bind="style: parent.opItemStyle, click: onClick,
      event: { mouseover: onMouseOver, mouseout: onMouseOut },
      css: { active: active, highlighted: highlighted }, scrollIntoView: active">
      <span data-bind="i18n: label"></span>
      <button type="button" tabindex="-1"
        data-bind="visible: parent.opOnRemove, click: parent.onRemoveClick, clickBubble: false">&times;</button>
    </div>
  </div>
  <!-- /ko -->
</div>`;
