import { observable } from 'knockout';

/** What every module that works on groupage data brings to its view model. */
export const groupageEx = () => ({
  isGroupageExt: true,
  /** A workflow goes on by itself. */
  autoMode: observable(false),
});
