/** An address as the app has it. */
export interface TargetAddress {
  name?: string;
  street?: string;
  houseNo?: string;
  postcode?: string;
  city?: string;
  countryCode?: string;
  latitude?: number;
  longitude?: number;
  /** Route planner and route that the back-end names for the stop. */
  addInfoProvider?: unknown;
  addInfoRouteReference?: unknown;
}

/** An address as navigation apps understand it. */
export interface NavigationTarget extends TargetAddress {
  name: string;
  street: string;
  houseNo: string;
  postcode: string;
  city: string;
  countryCode: string;
  countryCodeIsoAlpha2: string;
  countryCodeIsoAlpha3: string;
}

/** The codes of each country, and other names that people use: vehicle plates, old codes and dialling codes. */
const countries: [alpha2: string, alpha3: string, ...otherNames: string[]][] = [
  ['AT', 'AUT', 'AU', 'AUS', 'A', '43'],
  ['BE', 'BEL', 'B', '32'],
  ['DK', 'DNK', 'DAN', '45'],
  ['FI', 'FIN', 'SF', '358'],
  ['FR', 'FRA', 'F', '33'],
  ['DE', 'DEU', 'D', 'GER', '49'],
  ['GB', 'GBR', 'UK', 'ENG', '44'],
  ['GR', 'GRC', 'G', '30'],
  ['HU', 'HUN', 'U', 'UN', 'H', '36'],
  ['IE', 'IRL', 'EIR', '353'],
  ['IT', 'ITA', 'I', '39'],
  ['LU', 'LUX', 'L', '352'],
  ['NO', 'NOR', 'N', '47'],
  ['NL', 'NLD', 'NED', '31'],
  ['PL', 'POL', '48'],
  ['ES', 'ESP', 'SP', 'E', '34'],
  ['SE', 'SWE', 'S', '46'],
  ['CH', 'CHE', '41'],
];

/** "12a", "12 - 14 b" */
const HOUSE_NUMBER_AT_END = /\d[\d\s-]*[a-z]?$/i;
const HOUSE_NUMBER_AT_START = /^\d[\d\s-]*/;

/**
 * Separates the house number from the street, because many addresses have both in one field. A street that is only a
 * number stays as it is.
 */
function splitStreet(street: string): [street: string, houseNo: string] {
  const found = HOUSE_NUMBER_AT_END.exec(street) ?? HOUSE_NUMBER_AT_START.exec(street);
  if (!found || found[0].length === street.length) return [street, ''];
  const rest = street.slice(0, found.index) || street.slice(found[0].length);
  return [rest.trim(), found[0].trim()];
}

/** @param useAddressOnly leaves the coordinates out, so that the navigation app looks for the address */
export function toNavigationTarget(
  address: TargetAddress,
  defaultCountryCode: string,
  useAddressOnly: boolean,
): NavigationTarget {
  const clean = (value: unknown): string => String(value ?? '').trim();
  const countryCode = clean(address.countryCode) || defaultCountryCode;
  const country = countries.find((names) => names.includes(countryCode));
  const givenHouseNo = clean(address.houseNo);
  const [street, houseNo] = givenHouseNo
    ? [clean(address.street), givenHouseNo]
    : splitStreet(clean(address.street));
  return {
    name: clean(address.name),
    street,
    houseNo,
    postcode: clean(address.postcode),
    city: clean(address.city),
    countryCode,
    addInfoProvider: address.addInfoProvider,
    addInfoRouteReference: address.addInfoRouteReference,
    countryCodeIsoAlpha2: country?.[0] ?? countryCode.toUpperCase(),
    countryCodeIsoAlpha3: country?.[1] ?? countryCode.toUpperCase(),
    ...(!useAddressOnly && { latitude: address.latitude, longitude: address.longitude }),
  };
}
