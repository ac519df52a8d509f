import type { FooterEntry } from './footer';

/** A row of a menu. Every field is an expression. An empty text has no effect. */
export interface MenuEntry {
  caption: string;
  subCaption: string;
  icon: string;
  attr: string;
  enable: string;
  click: string;
  entryStyle: string;
  style: string;
  visible: string;
}

export interface Menu {
  caption: string;
  menuStyle: string;
  entries: MenuEntry[];
  /** The buttons below the menu. If this member is missing, there is a back button. */
  footerEntries?: FooterEntry[];
}

/** A menu row; it takes the full width unless its `entryStyle` says otherwise. */
export function entry(fields: Partial<MenuEntry>): MenuEntry {
  return {
    caption: '',
    subCaption: '',
    icon: '',
    attr: '',
    enable: 'true',
    click: '',
    entryStyle: "'oneColumn'",
    style: '',
    visible: 'true',
    ...fields,
  };
}

export function menu(caption: string, entries: MenuEntry[], footerEntries?: FooterEntry[]): Menu {
  const block = { caption, menuStyle: '', entries };
  return footerEntries ? { ...block, footerEntries } : block;
}
