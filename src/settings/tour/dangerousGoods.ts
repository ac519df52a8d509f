/** The template for the list of dangerous goods, and the filter for its consignments. */
export const jobDangerousGoods = () => ({
  jobDangerousGoodsTemplate: 'masterData/templates/jobInfo/jobDangerousGoods',
  jobFilter: "item.target.hasFlag('DANGEROUS_GOOD') || this.getDangerousGoods(item, 'uni')",
});
