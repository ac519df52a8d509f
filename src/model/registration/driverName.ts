import type { Driver } from '../data/driver';

export const getFullName = ({ driverName1, driverName2, driverName3 }: Driver): string =>
  [driverName1, driverName2, driverName3].filter(Boolean).join(' ');

/** Copies the driver's name to their signature. Returns whether it has changed there. */
export function nameSigner(driver: Driver): boolean {
  const signerName = getFullName(driver);
  if (!driver.signature.signatureData || driver.signature.signerName === signerName) return false;
  driver.signature = { ...driver.signature, signerName };
  return true;
}
