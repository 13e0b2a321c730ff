/** Where the practice network lives: one port, and a host name for each relay, service and site. */
export class Addresses {
  readonly port: number;
  readonly downPort: number;

  constructor(port: number, downPort = port + 1) {
    this.port = port;
    this.downPort = downPort;
  }

  /** "pier.localhost:4870": the domain of an address such as "juno@pier.localhost:4870". */
  getDomain(name: string): string {
    return `${name}.localhost:${this.port}`;
  }
  getOrigin(name: string): string {
    return `http://${this.getDomain(name)}`;
  }
  getRelayUrl(name: string): string {
    const port = name === DOWN_RELAY_NAME ? this.downPort : this.port;
    return `ws://${name}.localhost:${port}/`;
  }
}

/** Nobody answers at this relay's address. */
export const DOWN_RELAY_NAME = "attic";
