/** How far a processing, a loading unit or a miscellaneous item is on its way to the back-end. */
export enum SendState {
  /** Nothing has to be sent: it came from the back-end, or is already queued. */
  SEND_STATE_READY = 0,
  /** The driver still works on it. */
  SEND_STATE_IN_PROGRESS = 100,
  SEND_STATE_PAUSED = 110,
  /** Ended, but held back until it is confirmed. */
  SEND_STATE_PRELIMINARY = 180,
  SEND_STATE_TO_BE_SENT = 200,
  SEND_STATE_CHANGES_TO_BE_SENT = 250,
}
