import { guard } from "lit-html/directives/guard.js";
import { getRelativeTimeBase } from "../../core/utils.ts";

interface Drawn {
  shown: unknown[];
  getTemplate: () => unknown;
}
const lastDrawn = new WeakMap<object, Drawn>();

const areSame = (a: readonly unknown[], b: readonly unknown[]) =>
  a.length === b.length && a.every((value, position) => value === b[position]);

/**
 * The page takes a new template at once, so it isn't kept: those of a long list would take as much room as its posts. A
 * row that comes back into sight has it drawn again.
 */
function drawForNow(draw: () => unknown): () => unknown {
  let template = draw();
  queueMicrotask(() => {
    template = undefined;
  });
  return () => template ?? draw();
}

/**
 * Leaves a part of a long list as it stands until something that it shows is another one: a like must not cost a look
 * at every post. `owner` is an object that belongs to this part alone and lives as long as its content. Callbacks stay
 * those of the last drawing. A template that fails does so here, not while the page is being changed.
 */
export function drawWhenChanged(owner: object, content: readonly unknown[], draw: () => unknown): unknown {
  const shown = [...content, getRelativeTimeBase()];
  let drawn = lastDrawn.get(owner);
  if (!drawn || !areSame(drawn.shown, shown)) {
    drawn = { shown, getTemplate: drawForNow(draw) };
    lastDrawn.set(owner, drawn);
  }
  return guard(drawn.shown, drawn.getTemplate);
}
