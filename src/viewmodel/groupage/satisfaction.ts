import { SatisfactionRating } from '../../model/data/satisfactionRating';

interface Answer {
  /** The code of the question. */
  question: string;
  value: number;
  /** The further details that the chosen answer demands, such as a remark. */
  rating?: SatisfactionRating['flags'];
}

/** Ratings of the delivery by customers. */
export const satisfaction = {
  /** Returns the rating of the last entry with this value, or 0. */
  getSatisfactionByKey(key: string, value: unknown, list: readonly SatisfactionRating[]): number {
    const found = list.filter((entry) => {
      const own = entry[key as keyof SatisfactionRating];
      return own && own === value;
    });
    return found[found.length - 1]?.rating ?? 0;
  },

  /** Sets the answer to a question. If the rating changes, its remark and photos are deleted. */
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
