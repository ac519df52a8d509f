import { withoutVersion } from './tours';

/**
 * Statuses with which devices answer changes of the dispatcher, such as "MDL" for a deleted task. They report nothing
 * about the goods.
 */
const answers = ['MAD', 'MNA', 'MDL', 'MND', 'MSYN', 'MNSY'];

export const isAnswer = (value: string): boolean => answers.includes(value);

/** The answers of one device. */
export class DeviceAnswers {
  /** All answers, in the order of their arrival. */
  readonly list: string[] = [];
  /** The last answer about each task. */
  private readonly tasks = new Map<string, string>();
  private readonly synchronized = new Set<string>();

  add(id: string, value: string): void {
    this.list.push(`${id} ${value}`);
    if (['MSYN', 'MNSY'].includes(value)) this.synchronized.add(id);
    // The device has deleted the task. If it is planned again, it is new to the device.
    else if (value === 'MDL') this.tasks.delete(id);
    else this.tasks.set(id, value);
  }

  last(id: string): string | undefined {
    return this.tasks.get(id);
  }

  knows(id: string): boolean {
    return this.tasks.has(id);
  }

  knowsStatus(id: string): boolean {
    return this.synchronized.has(id);
  }

  forgetStatus(id: string): void {
    this.synchronized.delete(id);
  }

  /** Returns the tasks on the device that are no longer planned in any version. */
  findGone(planned: ReadonlySet<string>): string[] {
    return [...this.tasks]
      .filter(([id, value]) => value === 'MAD' && !planned.has(withoutVersion(id)))
      .map(([id]) => id);
  }
}
