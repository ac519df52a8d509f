import { type MaybeSubscribable, unwrap } from 'knockout';
import { evaluateExpression } from '../../core/codeBinder';
import type { audio } from '../../settings/core/audio';
import type { BaseVm } from '../baseVm';
import { readSetting } from './readSetting';
import { runInBackground } from './runInBackground';

type DialogSound = (typeof audio.dialogSounds)[number];

/** An entry of the settings: dialogs that are shown after a status was set. */
interface StatusDialog {
  /** If missing, the dialogs are shown after every status. */
  status?: string;
  position?: string;
  /** An expression that has to be true. */
  condition?: string;
  /** The dialogs, as a list in JSON. */
  templates?: string;
}

/** Sounds of dialogs, and dialogs that follow a status. */
export const dialogs = {
  /**
   * Plays the sound and the vibration that the settings have for a dialog. Returns whether there is either.
   *
   * @param text the text of the dialog, or its translation key
   */
  playDialogSound(text: MaybeSubscribable<string>, entries?: DialogSound[]): boolean {
    const entry = this._findDialogSound(text, entries);
    if (!entry) return false;
    const { sound, loop, volume, vibration } = entry;
    if (sound) {
      if (volume >= 1 && volume <= 100) runInBackground(this.audio.setVolume('music', volume));
      runInBackground(this.playAudio(sound, { loop }));
      this._dialogSounds.set(text, sound);
    }
    if (vibration) this.deviceVibrate();
    return !!sound || !!vibration;
  },

  /** Stops the sound of a dialog. Returns whether the dialog has one. */
  stopDialogSound(text: MaybeSubscribable<string>): boolean {
    const sound = this._dialogSounds.get(text) ?? this._findDialogSound(text)?.sound;
    this._dialogSounds.delete(text);
    if (sound) this.stopAudio(sound);
    return !!sound;
  },

  _findDialogSound(text: MaybeSubscribable<string>, given?: DialogSound[]): DialogSound | undefined {
    const entries = given ?? this.mdSettings.getUsable('core.audio.dialogSounds', Array.isArray);
    const translated = this.i18nTranslate(unwrap(text));
    if (!translated) return undefined;
    return entries?.find(
      ({ template }) => template === 'always' || (template && this.i18nTranslate(template) === translated),
    );
  },

  /** Returns the templates of all dialogs that are shown after this status. */
  getDialogsForGenericStatus(entries: StatusDialog[], status: string, positions?: string[]): unknown[] {
    if (!Array.isArray(entries)) return [];
    const functionName = 'getDialogsForGenericStatus';
    const isMeant = ({ status: wanted, position = '' }: StatusDialog) =>
      (!wanted || wanted === status) && (!positions?.length || positions.includes(position));
    const isTrue = ({ condition }: StatusDialog) =>
      !condition ||
      readSetting(
        functionName,
        () => evaluateExpression(condition, { self: this }),
        (message) => `Configuration error in 'condition': ${message}`,
      );
    const templates = entries
      .filter((entry) => isMeant(entry) && isTrue(entry))
      .map((entry) =>
        readSetting(
          functionName,
          () => JSON.parse(entry.templates || '[]'),
          (message) => `Configuration error in 'templates': ${message}`,
        ),
      );
    return ([] as unknown[]).concat(...templates.map((list) => list ?? []));
  },
} satisfies ThisType<BaseVm>;
