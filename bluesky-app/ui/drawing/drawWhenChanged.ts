import { guard } from "lit-html/directives/guard.js";
import { getRelativeTimeBase } from "../../core/utils.ts";

interface Drawn {
  shown: readonly unknown[];
  template: unknown;
}
const lastDrawn = new WeakMap<object, Drawn>();

const areSame = (a: readonly unknown[], b: readonly unknown[]) =>
  a.length === b.length && a.every((value, position) => value === b[position]);

/**
 * Leaves a part of a long list as it stands until something that it shows is another one: a like must not cost a look
 * at every post. `owner` is an object that belongs to this part alone and lives as long as its content. Callbacks stay
 * those of the last drawing. A template that fails does so here, not while the page is being changed.
 */
export function drawWhenChanged(owner: object, content: readonly unknown[], draw: () => unknown): unknown {
  const shown = [...content, getRelativeTimeBase()];
  let drawn = lastDrawn.get(owner);
  if (!drawn || !areSame(drawn.shown, shown)) {
    drawn = { shown, template: draw() };
    lastDrawn.set(owner, drawn);
  }
  const { template } = drawn;
  return guard(shown, () => template);
}
