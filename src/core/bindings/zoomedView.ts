import type { Point } from './contentBox';

const LARGEST_SCALE = 5;

const limit = (value: number, least: number, most: number): number => Math.min(Math.max(value, least), most);

/** The visible part of a picture in a frame. The frame is as large as the picture before it is zoomed. */
export class ZoomedView {
  scale = 1;
  /** The point of the unscaled picture in the top left corner of the frame. */
  x = 0;
  y = 0;

  constructor(
    private readonly width = 0,
    private readonly height = 0,
  ) {}

  /** Moves the view, but not beyond the edges of the picture. */
  moveTo(x: number, y: number): void {
    this.x = limit(x, 0, this.width - this.width / this.scale);
    this.y = limit(y, 0, this.height - this.height / this.scale);
  }

  /** Zooms around a point of the frame. The part of the picture under this point stays there. */
  zoom(factor: number, { x, y }: Point): void {
    const fixedX = this.x + x / this.scale;
    const fixedY = this.y + y / this.scale;
    this.scale = limit(this.scale * factor, 1, LARGEST_SCALE);
    this.moveTo(fixedX - x / this.scale, fixedY - y / this.scale);
  }
}
