/** Every port of the practice network, counted from one base. */
export interface Ports {
  dataServer: number;
  appView: number;
  directory: number;
  labeler: number;
  database: number;
  feedGenerator: number;
  services: number;
  appViewData: number;
  appViewSync: number;
}

export const choosePorts = (base: number): Ports => ({
  dataServer: base,
  appView: base + 1,
  directory: base + 2,
  labeler: base + 3,
  database: base + 4,
  feedGenerator: base + 5,
  services: base + 6,
  appViewData: base + 7,
  appViewSync: base + 8,
});

/** The name of the services beside the reference servers, as the network's documents write it. */
export const getServicesDid = ({ services }: Ports) => `did:web:localhost%3A${services}`;
