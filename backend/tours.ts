/** Tours as a dispatcher plans them. Tests, the measurements of speed and the development back-end use them. */

export interface Place {
  id: string;
  name: string;
  street: string;
  streetNumber: string;
  postcode: string;
  city: string;
  phoneNo: string;
  latitude: number;
  longitude: number;
}

/** A time such as "08:30", on the day for which the tour is planned. */
type TimeOfDay = `${number}:${number}`;

export interface PlannedPackage {
  id: string;
  /** The text of the barcode. */
  label: string;
  /** The type of the load carrier: "EP" or "H1". */
  packing: string;
  /** The weight in kilograms. */
  weight: number;
}

/** Load carriers that the driver leaves and takes back. */
export interface PlannedCarriers {
  id: string;
  exchange: boolean;
  deliver: number;
  return: number;
}

export interface PlannedPayment {
  recType: 'CASH_ON_DELIVERY' | 'CARRIAGE_FORWARD' | 'CUSTOMS_DUTY';
  value: number;
  currency: string;
}

export interface PlannedDangerousGoods {
  unNumber: string;
  substance: string;
  class: string;
  packingGroup: string;
  tunnelCode: string;
  /** The points of dangerous goods. From 1,000 points on, the vehicle has to be marked. */
  points: number;
}

interface ConsignmentDetails {
  /** A fixed time, or a period. */
  appointment?: [at: TimeOfDay] | [from: TimeOfDay, to: TimeOfDay];
  payments?: PlannedPayment[];
  dangerousGoods?: PlannedDangerousGoods;
  carriers?: PlannedCarriers[];
  note?: string;
}

export interface PlannedConsignment extends ConsignmentDetails {
  id: string;
  label: string;
  packages: PlannedPackage[];
}

interface StopDetails {
  checkpoint: 'GROUPAGE_SERVICE_DELIVERY' | 'GROUPAGE_SERVICE_PICKUP';
  place: Place;
  arrival: TimeOfDay;
  carriers?: PlannedCarriers[];
}

export interface PlannedStop extends StopDetails {
  id: string;
  /** A consignment can be at two stops, with the same id. */
  consignments: PlannedConsignment[];
}

interface TourDetails {
  no: string;
  branch: string;
  vehicleNo: string;
  start: TimeOfDay;
  end: TimeOfDay;
}

export interface PlannedTour extends TourDetails {
  id: string;
  stops: PlannedStop[];
}

interface ConsignmentSketch extends ConsignmentDetails {
  /** The number of packages. */
  packages: number;
  /** The weight of each package. */
  weight: number;
  packing?: string;
}

interface TourSketch extends TourDetails {
  /** The default checkpoint is a delivery. */
  stops: (Omit<StopDetails, 'checkpoint'> & Partial<StopDetails> & { consignments: ConsignmentSketch[] })[];
}

/** Returns the id of a task without its version: "T4711-4" for "T4711-4@2". */
export const withoutVersion = (id: string): string => id.split('@')[0]!;

const digits = (number: number, count: number) => String(number).padStart(count, '0');

/**
 * Adds ids and labels, which consist of the number of the tour and the positions in it: "T4711-1-2-3" has the label
 * "47110102003".
 */
function plan({ stops, ...tour }: TourSketch): PlannedTour {
  const planConsignment = (
    { packages, weight, packing = 'EP', ...details }: ConsignmentSketch,
    stop: number,
    index: number,
  ): PlannedConsignment => {
    const id = `T${tour.no}-${stop}-${index + 1}`;
    const label = `${tour.no}${digits(stop, 2)}${digits(index + 1, 2)}`;
    return {
      ...details,
      id,
      label,
      packages: Array.from({ length: packages }, (_, at) => ({
        id: `${id}-${at + 1}`,
        label: label + digits(at + 1, 3),
        packing,
        weight,
      })),
    };
  };
  return {
    ...tour,
    id: `T${tour.no}`,
    stops: stops.map(({ consignments, ...stop }, at) => ({
      checkpoint: 'GROUPAGE_SERVICE_DELIVERY',
      ...stop,
      id: `T${tour.no}-${at + 1}`,
      consignments: consignments.map((consignment, index) => planConsignment(consignment, at + 1, index)),
    })),
  };
}

export const depot: Place = {
  id: 'D12',
  name: 'Depot Kassel',
  street: 'Frachtweg',
  streetNumber: '1',
  postcode: '34123',
  city: 'Kassel',
  phoneNo: '+49 561 555 0100',
  latitude: 51.2998,
  longitude: 9.5337,
};

const addresses: [string, string, string, string, string, number, number][] = [
  ['Gartenmarkt Linde', 'Lindenallee', '14', '34246', 'Vellmar', 51.3581, 9.4702],
  ['Farbenhaus Berger', 'Am Hang', '3a', '34128', 'Kassel', 51.3392, 9.4518],
  ['Möbel Sommer', 'Industriestraße', '20', '34260', 'Kaufungen', 51.2847, 9.6201],
  ['Werkzeug Krüger', 'Hauptstraße', '112', '34253', 'Lohfelden', 51.2688, 9.5402],
  ['Bäckerei Óscar & Söhne', 'Marktplatz', '7', '34225', 'Baunatal', 51.2549, 9.4183],
];

export const customers = addresses.map(
  ([name, street, streetNumber, postcode, city, latitude, longitude], index): Place => ({
    id: `K${index + 1}`,
    phoneNo: `+49 561 555 020${index + 1}`,
    ...{ name, street, streetNumber, postcode, city, latitude, longitude },
  }),
);

const cash = (value: number): PlannedPayment => ({ recType: 'CASH_ON_DELIVERY', value, currency: 'EUR' });

const pallets = (count: number): PlannedCarriers[] => [
  { id: 'EP', exchange: true, deliver: count, return: count },
];

/**
 * A usual day: 5 stops, 12 consignments and 60 packages. At the first stop, the driver collects 10.10 and 20.20 EUR.
 */
export const dayTour = plan({
  no: '4711',
  branch: '12',
  vehicleNo: '815',
  start: '06:00',
  end: '16:30',
  stops: [
    {
      place: customers[0],
      arrival: '07:30',
      consignments: [
        { packages: 8, weight: 120, appointment: ['07:00', '10:00'], carriers: pallets(8) },
        { packages: 4, weight: 12.5, packing: 'H1', payments: [cash(10.1)] },
        { packages: 6, weight: 8, packing: 'H1', payments: [cash(20.2)] },
      ],
    },
    {
      place: customers[1],
      arrival: '08:45',
      consignments: [
        {
          packages: 6,
          weight: 25,
          dangerousGoods: {
            unNumber: '1263',
            substance: 'FARBE',
            class: '3',
            packingGroup: 'II',
            tunnelCode: 'D/E',
            points: 450,
          },
        },
        { packages: 3, weight: 300, appointment: ['09:00'], carriers: pallets(3) },
        { packages: 5, weight: 40 },
      ],
    },
    {
      place: customers[2],
      arrival: '10:30',
      consignments: [
        { packages: 10, weight: 65, note: 'Tor 3, bitte klingeln' },
        { packages: 2, weight: 180, payments: [{ ...cash(99.99), recType: 'CARRIAGE_FORWARD' }] },
      ],
    },
    {
      place: customers[3],
      arrival: '12:15',
      consignments: [
        {
          packages: 4,
          weight: 15,
          dangerousGoods: {
            unNumber: '1950',
            substance: 'DRUCKGASPACKUNGEN',
            class: '2.1',
            packingGroup: '',
            tunnelCode: 'D',
            points: 180,
          },
        },
        { packages: 5, weight: 90, appointment: ['12:00', '15:00'], carriers: pallets(5) },
      ],
    },
    {
      place: customers[4],
      arrival: '14:00',
      checkpoint: 'GROUPAGE_SERVICE_PICKUP',
      carriers: [{ id: 'H1', exchange: false, deliver: 0, return: 12 }],
      consignments: [
        { packages: 1, weight: 750, appointment: ['14:30'] },
        { packages: 6, weight: 35 },
      ],
    },
  ],
});

/** A long day: 30 stops, 120 consignments and 480 packages. */
export const makeLongTour = (): PlannedTour =>
  plan({
    no: '4712',
    branch: '12',
    vehicleNo: '816',
    start: '05:00',
    end: '18:00',
    stops: Array.from({ length: 30 }, (_, stop) => ({
      place: customers[stop % customers.length],
      arrival: `${digits(6 + (stop >> 2), 2)}:${digits((stop % 4) * 15, 2)}` as TimeOfDay,
      consignments: Array.from({ length: 4 }, () => ({
        packages: 4,
        weight: 20,
        appointment: ['06:00', '18:00'],
      })),
    })),
  });

/** Returns all tours of a depot: 5 packages per consignment, 10 consignments per stop, 10 stops per tour. */
export function makeDepot(packageCount: number): PlannedTour[] {
  const share = (total: number, size: number) =>
    Array.from({ length: Math.ceil(total / size) }, (_, at) => Math.min(size, total - at * size));
  return share(packageCount, 500).map((ofTour, tour) =>
    plan({
      no: String(5001 + tour),
      branch: '12',
      vehicleNo: String(900 + tour),
      start: '05:00',
      end: '18:00',
      stops: share(ofTour, 50).map((ofStop, stop) => ({
        place: customers[stop % customers.length],
        arrival: `${digits(7 + stop, 2)}:00` as TimeOfDay,
        consignments: share(ofStop, 5).map((packages) => ({ packages, weight: 20 })),
      })),
    }),
  );
}
