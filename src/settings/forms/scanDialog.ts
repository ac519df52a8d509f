import { tightStep } from './clicks';
import { allUnitsEntry, finishEntry } from './editList';
import { backEntry, cameraScanEntry, cancelEntry, footer } from './footer';
import { menu } from './menu';

export const scanDialog = () =>
  menu(
    "'scanDialog.title'",
    [],
    footer(
      { ...backEntry(), click: tightStep('finish') },
      cameraScanEntry(),
      allUnitsEntry(),
      cancelEntry(),
      finishEntry(),
    ),
  );
