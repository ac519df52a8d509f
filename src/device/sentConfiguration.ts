/** Remembers the last configuration of a plugin, so that only changes are sent. */
export class SentConfiguration {
  private last?: string;

  /**
   * Sends a configuration if it differs from the last one. If that fails, the next call sends it again. Returns
   * undefined if there was nothing to send.
   */
  sendIfChanged<Configuration>(
    configuration: Configuration,
    send: (configuration: Configuration) => Promise<unknown>,
  ): Promise<void> | undefined {
    const text = JSON.stringify(configuration);
    if (text === this.last) return undefined;
    this.last = text;
    return send(configuration).then(
      () => undefined,
      (error) => {
        // A newer configuration may have been sent meanwhile.
        if (this.last === text) this.last = undefined;
        throw error;
      },
    );
  }
}
