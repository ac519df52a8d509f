import { stepTo } from './builders/clicks';
import { entry, menu } from './builders/menu';

export const transponderMenu = () => ({
  transponderMenu: menu("'transponderMenu.title'", [
    entry({
      caption: "'transponderMenu.pair'",
      enable:
        '$root.device.transponderProductString() && $root.transponderNo() !== $root.device.transponderSerialNumber()',
      ...stepTo('pairTransponder', {}),
    }),
    entry({
      caption: "'transponderMenu.disable'",
      enable: '$root.transponderNo() ? true : false',
      ...stepTo('disableTransponder', {}),
    }),
  ]),
});

const volume = (caption: string, change: string, entryStyle: string) =>
  entry({
    caption: `'volumePage.notifications${caption}'`,
    click: `function(){$parent.device.${change};}`,
    entryStyle,
  });

export const volumeMenu = () => ({
  volumeMenu: menu("'volumePage.title'", [
    volume('VolumeUp', "setVolumeUp('notification', false, true)", "'twoColumn'"),
    volume('VolumeDown', "setVolumeDown('notification', false, true)", "'twoColumn'"),
    volume('VolumeDlg', "setVolumeUp('notification', true, true)", "'oneColumn'"),
  ]),
});
