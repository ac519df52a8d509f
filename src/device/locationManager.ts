import { Container, Inject, Service } from '../core/dependencyInjection';
import { ControlChannel } from './controlChannel';

export type UrlParameters = Record<string, string>;

const decode = (text: string): string => {
  const blanks = text.replace(/\+/g, ' ');
  try {
    return decodeURIComponent(blanks);
  } catch {
    // A single "%" is no escape sequence, so the text stays as it is.
    return blanks;
  }
};

export function parseQuery(query: string): UrlParameters {
  const parameters: UrlParameters = {};
  for (const piece of query.replace(/^\?/, '').split('&').filter(Boolean)) {
    const [name, ...value] = piece.split('=');
    if (decode(name) !== '__proto__') parameters[decode(name)] = decode(value.join('='));
  }
  return parameters;
}

/** Returns the address with these parameters instead of its own. */
export function replaceQuery(address: string, parameters: UrlParameters = {}): string {
  const query = Object.entries(parameters)
    .map((pair) => pair.map(encodeURIComponent).join('='))
    .join('&');
  return address.replace(/[?#].*$/, '') + (query && `?${query}`);
}

/** Reads the parameters in the page's address, and can start the app again with other parameters. */
@Service()
export class LocationManager {
  @Inject(() => ControlChannel) private readonly controlChannel!: ControlChannel;

  private parameters: UrlParameters = {};

  constructor() {
    Container.fillInjectionsOf(this);
  }

  initialize(): void {
    this.parameters = parseQuery(window.location.search);
  }

  getUrlParameters(): UrlParameters {
    return this.parameters;
  }

  /** Ends the running app and starts it again. */
  reloadWebApp(parameters?: UrlParameters): void {
    this.controlChannel.stop();
    window.leaveWebsite = true;
    const { href } = window.location;
    const address = replaceQuery(href, parameters);
    if (address === href) window.location.reload();
    else window.location.assign(address);
  }
}
