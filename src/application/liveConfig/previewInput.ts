/*
 * Translates mouse, keyboard, drag and clipboard events of the preview into calls on the active
 * editor. followInput registers the listeners once, and each looks up the active editor when its
 * event arrives, so they do nothing while no template is edited. The content of a drag is kept in
 * liveConfig.dragData, which dragover reads and which drop and dragend clear; the browser's
 * transfer object just identifies the drag. The clipboard, in contrast, carries the nodes
 * themselves as JSON.
 */
import type { Point } from '../../core/templateEngine/template';
import type { LiveConfigInterface } from './liveConfigInterface';
import type { Draggable } from './records';
import type { TemplateEditor } from './templateEditor';

/** The type of components on the clipboard and in drags, including drags from the host page. */
const TYPE = 'application/vnd.mox.liveconfig';

/**
 * Names must be written as pressKey builds them: "ctrl+" before "shift+", then the key in lower
 * case. Ctrl, Shift and "Z" give "ctrl+shift+z".
 */
const keys: Record<string, ((editor: TemplateEditor) => void) | undefined> = {
  delete: (editor) => editor.remove(editor.selectedComponents),
  'ctrl+z': (editor) => editor.undo(),
  'ctrl+shift+z': (editor) => editor.undo(true),
  'ctrl+y': (editor) => editor.undo(true),
  'ctrl+d': (editor) => editor.duplicate(editor.selectedComponents.slice(0, 1), true),
};

/**
 * Uses page coordinates, which include scrolling, as the editor's methods expect.
 */
const toPoint = ({ pageX, pageY }: MouseEvent): Point => ({ x: pageX, y: pageY });

/** Returns how much smaller the host page shows the preview: 2 means half of its real size. */
function getFrameScale(): number {
  // The frame element is null if the page is not embedded or its host has another origin; the
  // scale is then 1. A frame with a layout width of 800 that is shown 400 wide gives 2.
  const frame = window.frameElement as HTMLElement | null;
  return frame ? frame.offsetWidth / frame.getBoundingClientRect().width : 1;
}

function startDrag(liveConfig: LiveConfigInterface, editor: TemplateEditor, event: DragEvent): void {
  const found = editor.getComponentFromPoint(toPoint(event));
  const transfer = event.dataTransfer;
  // The path of the template's root is empty. The root cannot be dragged.
  if (!found?.draggable.ref.path || !transfer) {
    event.preventDefault();
    return;
  }
  const { draggable, element } = found;
  // Holds the element at its centre if no offset is known.
  const { x, y } = draggable.offset ?? { x: 0.5, y: 0.5 };
  const { width, height } = element.getBoundingClientRect();
  const scale = getFrameScale();
  // The offset is a fraction, so it is multiplied by the size and then by the scale. An offset of
  // 0.25 in an element 200 wide at scale 2 gives 100.
  transfer.setDragImage(element, x * width * scale, y * height * scale);
  transfer.dropEffect = 'move';
  // Both effects must be allowed here, because dragover switches between them with the Ctrl key.
  transfer.effectAllowed = 'copyMove';
  // Registers the type by which isOurs recognises the drag. Browsers hide the data itself during
  // dragover, so the component is kept in dragData.
  transfer.setData(TYPE, '');
  liveConfig.dragData = draggable;
  editor.select([draggable.ref]);
}

function drop(editor: TemplateEditor, dragged: Draggable, point: Point, isCopy: boolean): void {
  if (dragged.type === 'template') editor.createComponentAtPoint(dragged, point, true);
  else if (isCopy) editor.copyComponentToPoint(dragged, point, true);
  else editor.moveComponentToPoint(dragged, point, true);
}

/**
 * Ctrl toggles one component. With A and B selected, Ctrl on A leaves B, because filtering made
 * the list shorter, and Ctrl on C gives A, B and C. A press beside all components clears the
 * selection, but with Ctrl it keeps it.
 */
function press(editor: TemplateEditor, event: MouseEvent): void {
  const ref = editor.getComponentFromPoint(toPoint(event))?.draggable.ref;
  const selected = editor.selectedComponents;
  const others = selected.filter(({ path }) => path !== ref?.path);
  if (!event.ctrlKey) editor.select(ref ? [ref] : []);
  else if (ref) editor.select(others.length < selected.length ? others : [...selected, ref]);
}

/**
 * Lets mouse, keys and clipboard work on the components while a template is being edited. The page itself then gets no
 * input.
 */
export function followInput(liveConfig: LiveConfigInterface): void {
  const listen = <Name extends keyof WindowEventMap>(
    target: Window | HTMLElement,
    name: Name,
    handle: (editor: TemplateEditor, event: WindowEventMap[Name]) => void,
    capture = false,
  ) => {
    const follow = (event: Event) => {
      const editor = liveConfig.activeEditor;
      if (editor) handle(editor, event as WindowEventMap[Name]);
    };
    target.addEventListener(name, follow, capture);
  };
  const { body } = document;
  const isOurs = ({ dataTransfer }: DragEvent) => !!dataTransfer?.types.includes(TYPE);

  const swallow = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  listen(window, 'click', (_, event) => swallow(event), true);
  // A focus event cannot be cancelled, so the element is blurred as well. The listener has to
  // capture, because focus does not bubble.
  const refuseFocus = (event: Event) => {
    swallow(event);
    if (event.target instanceof HTMLElement) event.target.blur();
  };
  listen(window, 'focus', (_, event) => refuseFocus(event), true);

  listen(body, 'dragstart', (editor, event) => startDrag(liveConfig, editor, event));
  listen(body, 'dragover', (editor, event) => {
    const { dragData } = liveConfig;
    if (!dragData || !isOurs(event)) return;
    // Browsers allow a drop just where dragover was cancelled.
    event.preventDefault();
    const effect = dragData.type === 'ref' && !event.ctrlKey ? 'move' : 'copy';
    // Marks the slot and learns from the result whether there is one. The effect "none" makes the
    // browser refuse the drop.
    event.dataTransfer!.dropEffect = editor.handleMouseMove(toPoint(event), dragData) ? effect : 'none';
  });
  listen(body, 'drop', (editor, event) => {
    if (!isOurs(event)) return;
    event.preventDefault();
    const { dragData } = liveConfig;
    // Cleared before the drop is carried out, so that the drag is over even if the edit throws.
    liveConfig.dragData = undefined;
    if (dragData) drop(editor, dragData, toPoint(event), event.ctrlKey);
    // Called without a draggable, so the mark moves from the slot to the component under the
    // pointer.
    editor.handleMouseMove(toPoint(event));
  });
  // Also fires when a drag is cancelled, where no drop event clears the data.
  listen(body, 'dragend', () => {
    liveConfig.dragData = undefined;
  });

  listen(window, 'mousedown', press);
  for (const name of ['mousemove', 'mouseup'] as const)
    listen(window, name, (editor, event) => editor.handleMouseMove(toPoint(event), liveConfig.dragData));

  // Handles keys before the page gets them, because a page that was broken by an edit may block them.
  const pressKey = (editor: TemplateEditor, event: KeyboardEvent) => {
    const modifiers = `${event.ctrlKey ? 'ctrl+' : ''}${event.shiftKey ? 'shift+' : ''}`;
    const act = keys[modifiers + event.key.toLowerCase()];
    // Other keys keep their normal effect.
    if (!act) return;
    event.preventDefault();
    act(editor);
  };
  listen(window, 'keydown', pressKey, true);

  for (const name of ['copy', 'cut'] as const)
    listen(body, name, (editor, event) => {
      // Without this the browser would put its own selection on the clipboard instead of the
      // nodes.
      event.preventDefault();
      const nodes = editor[name](editor.selectedComponents);
      if (nodes.length > 0) event.clipboardData?.setData(TYPE, JSON.stringify(nodes));
      else event.clipboardData?.clearData();
    });
  listen(body, 'paste', (editor, event) => {
    const text = event.clipboardData?.getData(TYPE);
    // Clipboard content of another type is left to the browser.
    if (!text) return;
    event.preventDefault();
    editor.paste(JSON.parse(text), true);
  });
}
