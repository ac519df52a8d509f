/** Returns a function that switches the light of a camera on or off, or undefined if the camera has none. */
export function findTorch(track: MediaStreamTrack): ((on: boolean) => Promise<void>) | undefined {
  if (!('torch' in (track.getCapabilities?.() ?? {}))) return undefined;
  return (torch) => track.applyConstraints({ advanced: [{ torch } as MediaTrackConstraintSet] });
}
