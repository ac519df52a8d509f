/** What a tap on a consignment or unit opens. */
export const clickActions = () => ({
  actionForClickUnitWithStatus: "'viewUnitMenu'",
  actionForClickUnitWithoutStatus: "'viewUnitStatusMenu'",
  actionForClickJobWithStatus: "'viewJobMenu'",
  actionForClickJobWithoutStatus: "'viewJobStatusMenu'",
});
