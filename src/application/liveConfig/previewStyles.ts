/*
 * Holds the stylesheet for the preview and adds it to the head of the page. The marks for
 * components and slots apply inside an element with the template class, those for settings inside
 * one with the config class.
 */
import { COMPONENT, SLOT } from './templateElements';

const ID = 'mox-liveconfig-styles';
const EDITED = '.mox-liveconfig-template';
const STRIPES = 'repeating-linear-gradient(45deg, transparent 0 6px, rgba(128, 128, 128, 0.4) 6px 8px)';

/**
 * The first two rules belong together: elements inside a component ignore the pointer, so it hits
 * the component or slot around them. The minimum sizes keep empty ones large enough to hit.
 */
const styles = `
body${EDITED} * { pointer-events: none; }
body${EDITED} [${COMPONENT}], body${EDITED} [${SLOT}] { pointer-events: auto; }
${EDITED} [${SLOT}] { min-width: 20px; min-height: 20px; }
${EDITED} [${SLOT}]:empty { background-image: ${STRIPES}; }
${EDITED} [${COMPONENT}] { min-width: 10px; min-height: 10px; outline: 1px dashed gray; outline-offset: -1px; }
${EDITED} .mox-edit.data-valid, ${EDITED} .mox-edit.data-invalid { border-color: black; }
${EDITED} .mox-liveconfig-hover { outline: 1px solid gray; }
${EDITED} .mox-liveconfig-selected { outline: 2px solid red; outline-offset: -2px; }
${EDITED} .mox-liveconfig-selected.mox-liveconfig-hover { outline: 2px solid #b80000; }
.mox-liveconfig-config .mox-liveconfig-marked { outline: 2px solid red; outline-offset: -2px; }
.mox-liveconfig-config .mox-liveconfig-highlight { outline: 2px solid white; outline-offset: -2px; }
.mox-page-content { scrollbar-width: none; }
.mox-page-content::-webkit-scrollbar { display: none; }
`;

/** Adds styles that show which components can be edited, and which are selected. */
export function addPreviewStyles(): void {
  // The id makes repeated calls harmless: the styles are added once.
  if (document.getElementById(ID)) return;
  const element = document.createElement('style');
  element.id = ID;
  element.textContent = styles;
  document.head.appendChild(element);
}
