import { type Cell, Computed, getGlobalTick, State, subtle } from "./cells.ts";

function sourcesOf(cell: Computed<unknown>): Cell[] {
  return subtle
    .introspectSources(cell)
    .filter((source) => source instanceof State || source instanceof Computed);
}

let isSilent = false;

/** Finding the causes of a run can take longer than the run, so pages that nobody debugs do without. */
export function silenceTriggerLogs(): void {
  isSilent = true;
}

/** Writes, as a tree, the changed cells that made an effect run. */
export function logEffectTrigger(
  effectCell: Computed<unknown>,
  debugName: string,
  previousTick: number,
  debugDepth = Number.POSITIVE_INFINITY,
): void {
  if (isSilent) return;
  const relevance = new Map<Cell, boolean>();
  const isRelevant = (cell: Cell): boolean => {
    const known = relevance.get(cell);
    if (known !== undefined) return known;
    relevance.set(cell, false);
    const result =
      cell instanceof State ? cell.__lastChangedTick > previousTick : sourcesOf(cell).some(isRelevant);
    relevance.set(cell, result);
    return result;
  };
  /** Quiet cells give way to their own sources. */
  const visibleSources = (cell: Computed<unknown>): Cell[] =>
    sourcesOf(cell)
      .filter(isRelevant)
      .flatMap((source) =>
        source instanceof Computed && source.__quiet ? visibleSources(source) : [source],
      );

  const lines = [`[T${getGlobalTick()}] effect(${debugName}) firing, caused by:`];
  const shown = new Set<Cell>();
  const walk = (cell: Computed<unknown>, indent: string, level: number) => {
    if (level >= debugDepth) return;
    const sources = visibleSources(cell);
    sources.forEach((source, position) => {
      const isLast = position === sources.length - 1;
      const prefix = indent + (isLast ? "└─ " : "├─ ");
      const name = source.__debugName || "?";
      if (shown.has(source)) {
        lines.push(`${prefix}↺ ${name}`);
        return;
      }
      shown.add(source);
      if (source instanceof State) {
        lines.push(`${prefix}state ${name} @T${source.__lastChangedTick}`);
        return;
      }
      lines.push(`${prefix}computed ${name}`);
      walk(source, indent + (isLast ? "   " : "│  "), level + 1);
    });
  };
  walk(effectCell, "", 0);
  if (lines.length > 1) console.debug(lines.join("\n"));
}
