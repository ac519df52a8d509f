import { SatisfactionRating } from '../../model/data/satisfactionRating';

interface Answer {
  /** Its code. */
  question: string;
  value: number;
  /** What the chosen answer asks for besides. */
  rating?: SatisfactionRating['flags'];
}

/** What customers think of the delivery. */
export const satisfaction = {
  /** The rating of the last entry with that value, or 0. */
  getSatisfactionByKey(key: string, value: unknown, list: readonly SatisfactionRating[]): number {
    const found = list.filter((entry) => {
      const own = entry[key as keyof SatisfactionRating];
      return own && own === value;
    });
    return found[found.length - 1]?.rating ?? 0;
  },

  /** Another rating needs another explanation. */
  setSatisfaction({ question, value, rating }: Answer, list: SatisfactionRating[]): SatisfactionRating[] {
    let entry = list.find(({ code }) => code === question);
    if (!entry) {
      entry = Object.assign(new SatisfactionRating(), { code: question });
      list.push(entry);
    }
    if (entry.rating !== value) Object.assign(entry, { rating: value, remark: '', image: [] });
    entry.flags = rating;
    entry.calcEditState();
    return list;
  },
};
