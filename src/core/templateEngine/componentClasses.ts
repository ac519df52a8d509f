import { BoxComponent, GridComponent } from './components/boxes';
import { ButtonComponent, FooterButtonComponent } from './components/buttons';
import { CanvasComponent } from './components/canvas';
import { CheckBoxComponent, OptionComponent } from './components/choices';
import type { ComponentClass } from './components/component';
import { IconComponent } from './components/icon';
import { ComboboxComponent, InputComponent, SelectComponent, TextareaComponent } from './components/inputs';
import {
  KvpCanvasComponent,
  KvpCheckBoxComponent,
  KvpComboboxComponent,
  KvpInputComponent,
  KvpOptionComponent,
  KvpSelectComponent,
  KvpTextareaComponent,
  KvpTextComponent,
} from './components/keyValueComponents';
import { HTMLComponent, IncludeComponent } from './components/markup';
import { PageComponent } from './components/page';
import { HRComponent, SpacerComponent } from './components/separators';
import { TextComponent } from './components/text';

/** All kinds of components, in the order in which the template editor offers them. */
export const componentClasses: readonly ComponentClass[] = [
  PageComponent,
  TextComponent,
  IconComponent,
  HRComponent,
  SpacerComponent,
  BoxComponent,
  GridComponent,
  KvpTextComponent,
  KvpInputComponent,
  KvpTextareaComponent,
  KvpSelectComponent,
  KvpComboboxComponent,
  KvpCheckBoxComponent,
  KvpOptionComponent,
  KvpCanvasComponent,
  InputComponent,
  TextareaComponent,
  SelectComponent,
  ComboboxComponent,
  CheckBoxComponent,
  OptionComponent,
  ButtonComponent,
  FooterButtonComponent,
  CanvasComponent,
  IncludeComponent,
  HTMLComponent,
];
