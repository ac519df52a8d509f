/** The template that lists them, and the consignments that it lists. */
export const jobDangerousGoods = () => ({
  jobDangerousGoodsTemplate: 'masterData/templates/jobInfo/jobDangerousGoods',
  jobFilter: "item.target.hasFlag('DANGEROUS_GOOD') || this.getDangerousGoods(item, 'uni')",
});
