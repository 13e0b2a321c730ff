import { inject } from "vitest";
import { RelayControl } from "./control.ts";

declare module "vitest" {
  export interface ProvidedContext {
    relayPort: number;
  }
}

/**
 * A relay for a browser test. Each name gives a relay of its own, ordinary and empty at first: take a name that no
 * other test has.
 */
export const getTestRelay = (name: string): RelayControl =>
  new RelayControl(`ws://${name}.localhost:${inject("relayPort")}/`);
