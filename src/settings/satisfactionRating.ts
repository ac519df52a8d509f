const rating = (text: string) => ({
  rating: text,
  remark: { acquire: 'no', specifications: [] },
  image: { acquire: 'no', imageRule: '' },
});

/**
 * Ratings, questions (`codes`), and groups of questions. A question names its ratings by their paths in the settings,
 * and a group its questions.
 */
export const satisfactionRating = () => ({
  ratings: {
    rating1: rating("'satisfaction.rating1'"),
    rating2: rating("'satisfaction.rating2'"),
    rating3: rating("'satisfaction.rating3'"),
  },
  codes: {
    code1: {
      question: "'satisfaction.question1'",
      ratings: [
        { rating: 'satisfactionRating/ratings/rating1' },
        { rating: 'satisfactionRating/ratings/rating2' },
        { rating: 'satisfactionRating/ratings/rating3' },
      ],
    },
  },
  codeGroups: {
    group1: { codes: [{ code: 'satisfactionRating/codes/code1' }] },
  },
});
