/** The menus that open after a tap on a consignment or package. */
export const clickActions = () => ({
  actionForClickUnitWithStatus: "'viewUnitMenu'",
  actionForClickUnitWithoutStatus: "'viewUnitStatusMenu'",
  actionForClickJobWithStatus: "'viewJobMenu'",
  actionForClickJobWithoutStatus: "'viewJobStatusMenu'",
});
