import type { UserConfig } from "vite";
import type { PracticeFacts } from "../practice/network.ts";
import type { Measurement } from "./bench/bench.ts";
import type { SiteFiles } from "./build/site.ts";
import type { RunningClient } from "./runningClients.ts";

export interface BuildOptions<Settings extends object = object> {
  /** Values in place of those in the client's settings module: another network's services. */
  settings?: Partial<Settings>;
  /** The host under which the site will be reached, when it is not the published one. */
  hostName?: string;
}

export interface BuiltSite {
  files: SiteFiles;
  /** What the build could not find; the site then works only in part. */
  problems: string[];
}

export interface ImportRules {
  /**
   * The client's layers, highest first. A module belongs to the first layer of which a pattern matches its path; it may
   * import from its own layer and from those below. What a lower layer needs from above is handed to it.
   */
  layers: [name: string, ...patterns: RegExp[]][];
  /** What no layer holds: scripts that run outside of the client's pages, and types that anybody may name. */
  apart?: RegExp;
}

/**
 * All that the tools know of a client; each keeps it beside its code, as `client` of `client.config.ts`. Its name gives
 * the rest: "nostr" lies in `nostr-app/`, with its flows in `nostr-app/flows/`; it practises against `practice/nostr/`,
 * and the variable `NOSTR_PORT` moves it to another port.
 */
export interface ClientDescription<Network extends PracticeFacts = PracticeFacts> {
  name: string;
  title: string;
  networkName: string;
  /** Where `npm start` serves it. */
  port: number;
  /** The first port of its practice network under `npm start`; twenty are its own. */
  practicePort: number;
  imports: ImportRules;
  /** What Vite must know to read its modules, in tests and in a build that uses Vite. */
  vite?: Pick<UserConfig, "oxc" | "resolve" | "optimizeDeps">;
  /** Starts what its tests in a browser need beside it. */
  browserTestSetup?: string;
  /** Pages that the site itself, and nobody else, may show in a frame. */
  framedPages?: string[];

  build(options: BuildOptions<Network["settings"]>): Promise<BuiltSite>;
  /** More files for the site that `npm start` and the flows serve. */
  addPracticeFiles?(files: SiteFiles): Promise<void>;
  /** By what name people and tests call an account, and what it signs in with. */
  describeAccount(account: Network["accounts"][number]): { name: string; secret: string };
  /** The entries of the page's local storage once somebody has signed in. */
  createSignedInStorage(
    running: RunningClient<Network>,
    account: Network["accounts"][number],
  ): Promise<Record<string, string>>;
  /** The client's own rows of `npm run bench`. */
  loadMeasurements?(): Promise<Measurement<Network>[]>;
}
