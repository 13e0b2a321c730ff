import { EventTarget } from "../eventEmitter.ts";

/** What stands around the pages. After `mount`, `slot` is the element into which the router puts them. */
export class Layout extends EventTarget {
  slot: HTMLElement | null = null;

  mount(_container: HTMLElement): void {}
  dispose(): void {}
}
