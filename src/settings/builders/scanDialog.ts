import { choiceStep } from './clicks';
import { allUnitsEntry, finishEntry } from './editList';
import { backEntry, cameraScanEntry, cancelEntry, footer } from './footer';
import { menu } from './menu';

export const scanDialog = () =>
  menu(
    "'scanDialog.title'",
    [],
    footer(
      { ...backEntry(), click: choiceStep('finish') },
      cameraScanEntry(),
      allUnitsEntry(),
      cancelEntry(),
      finishEntry(),
    ),
  );
