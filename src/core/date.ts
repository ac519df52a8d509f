/**
 * The only place that imports the date library: a second import could bring a second instance with a default
 * zone of its own.
 */
import moment from 'moment-timezone';

export { moment };
/** A date-time value. It changes in place: clone one before calculating with it. */
export type DateTime = moment.Moment;
export type Duration = moment.Duration;
