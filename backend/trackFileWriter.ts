/*
 * Turns a received track into one line with its times, length and end points, appends it to a file
 * for the day and vehicle, and logs it. The length is the sum of the straight distances between
 * neighbouring points.
 */
import { appendFile, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { toFileName } from './pictures';

interface HostPoint {
  DateTime: string;
  Latitude: number;
  Longitude: number;
}

interface HostTrack {
  Origin: { VehicleId?: string; DeviceId?: string };
  GeoPositionList: HostPoint[];
}

const KILOMETRES_PER_DEGREE = 111.32;

function distanceBetween(a: HostPoint, b: HostPoint): number {
  // A degree of longitude shrinks with the cosine of the latitude: at 60 degrees north it is half
  // as long as at the equator.
  const scale = Math.cos((a.Latitude * Math.PI) / 180);
  return Math.hypot(b.Latitude - a.Latitude, (b.Longitude - a.Longitude) * scale) * KILOMETRES_PER_DEGREE;
}

/** Writes a line for each received track: where the vehicle has been, and how far it has driven. */
export class TrackFileWriter {
  constructor(
    private readonly folder: string,
    private readonly log: (line: string) => void,
  ) {}

  async write({ Origin, GeoPositionList: points }: HostTrack): Promise<void> {
    const [first] = points;
    const last = points[points.length - 1];
    // An empty track creates neither a folder nor a line.
    if (!first || !last) return;
    const vehicle = Origin.VehicleId ? `vehicle ${Origin.VehicleId}` : `device ${Origin.DeviceId}`;
    const clock = ({ DateTime }: HostPoint) => new Date(DateTime).toTimeString().slice(0, 8);
    const place = ({ Latitude, Longitude }: HostPoint) => `${Latitude.toFixed(4)} ${Longitude.toFixed(4)}`;
    // Since slice(1) drops the first point, "at" is the index of the previous point in the full
    // list. A single point gives 0.
    const length = points.slice(1).reduce((sum, point, at) => sum + distanceBetween(points[at]!, point), 0);
    const line =
      `${clock(first)} to ${clock(last)}: ${length.toFixed(1)} km from ${place(first)} to ${place(last)}, ` +
      `${points.length} point${points.length === 1 ? '' : 's'}`;
    // The first point decides the day, so a track that runs past midnight stays in one file.
    const date = new Date(first.DateTime).toLocaleDateString('sv');
    await mkdir(this.folder, { recursive: true });
    await appendFile(join(this.folder, `${toFileName(`${date}_track_${vehicle}`)}.txt`), `${line}\n`);
    this.log(`Track of ${vehicle}, ${line}`);
  }
}
