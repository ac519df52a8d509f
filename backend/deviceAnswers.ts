import { itemOf } from './tours';

/** What devices say to the changes of the dispatcher. These statuses are about none of the goods. */
const answers = ['MAD', 'MNA', 'MDL', 'MND', 'MSYN', 'MNSY'];

export const isAnswer = (value: string): boolean => answers.includes(value);

/** What one device has answered. */
export class DeviceAnswers {
  /** In the order in which they came. */
  readonly list: string[] = [];
  /** The last answer about each task. */
  private readonly tasks = new Map<string, string>();
  private readonly synchronized = new Set<string>();

  take(id: string, value: string): void {
    this.list.push(`${id} ${value}`);
    if (['MSYN', 'MNSY'].includes(value)) this.synchronized.add(id);
    // It is new again when it comes back.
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

  /** The tasks that the device has and that are planned in no version any more. */
  findGone(planned: ReadonlySet<string>): string[] {
    return [...this.tasks]
      .filter(([id, value]) => value === 'MAD' && !planned.has(itemOf(id)))
      .map(([id]) => id);
  }
}
