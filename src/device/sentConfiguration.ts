/** What a plugin was last configured with, so that it hears only of changes. */
export class SentConfiguration {
  private last?: string;

  /**
   * Sends a configuration that differs from the last one. One whose sending failed does not count, so the next call
   * sends it again. Gives nothing when there was nothing to send.
   */
  sendChange<Configuration>(
    configuration: Configuration,
    send: (configuration: Configuration) => Promise<unknown>,
  ): Promise<void> | undefined {
    const text = JSON.stringify(configuration);
    if (text === this.last) return undefined;
    this.last = text;
    return send(configuration).then(
      () => undefined,
      (error) => {
        // A newer one may have been sent meanwhile.
        if (this.last === text) this.last = undefined;
        throw error;
      },
    );
  }
}
