/*
 * Brings settings into effect by adding a style sheet for tiled menus, requesting the overlay
 * permission and handing on the switch for deferred updates. Both functions read MdSettings when
 * they are called, so changed settings need another call, and applySettings ends with
 * applyTileLayout.
 */
import { storeDeferredUpdates } from '../core/deferredUpdates';
import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Device } from '../device/device';
import { MdSettings } from '../masterData/mdSettings';

const TILE_LAYOUT = 'tileLayout';

/**
 * Each tile has a margin of 5px on both sides, hence the 10px: with 4 columns, the width is
 * calc(25% - 10px).
 */
const tileRule = (columns: number): string =>
  `.mox-tile-layout .mox-menu > * { width: calc(${100 / columns}% - 10px); margin: 5px; }`;

/** Shows menus as tiles, with as many columns as the settings say. */
export function applyTileLayout(): void {
  const { enabled, columnsPortrait, columnsLandscape } =
    Container.get(MdSettings).getGroup('core.theme.tileLayout');
  document.body.classList.toggle('mox-tile-layout', enabled);
  // Removes the style of an earlier call, so that repeated calls don't pile up elements.
  document.getElementById(TILE_LAYOUT)?.remove();
  if (!enabled) return;
  const style = document.createElement('style');
  style.id = TILE_LAYOUT;
  style.textContent = `${tileRule(columnsPortrait)}
    @media (orientation: landscape) { ${tileRule(columnsLandscape)} }`;
  document.head.appendChild(style);
}

/** Applies the settings that concern the whole app. */
export function applySettings(): void {
  const settings = Container.get(MdSettings);
  if (settings.getSettings('core.overlay.enabled'))
    Container.get(Device).requestAppPermissions(['overlay']).catch(ignoreError);
  storeDeferredUpdates(settings.getSettings('core.deferredViewUpdates'));
  applyTileLayout();
}
