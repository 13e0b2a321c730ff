/** How long a plugin may answer a press of the user with something that takes their attention. */
const USE_LASTS_MS = 5000;
/** A sheet takes its time to slide away; a press meanwhile is for what comes next. */
const CLOSING_MS = 500;

const lastUses = new Map<string, number>();
/** When the user closed the plugin's last sheet, or refused its last question */
const turnedAway = new Map<string, number>();

/** The user has pressed or typed in what the plugin draws, or chosen an entry of it. */
export function recordPluginUse(pluginId: string): void {
  lastUses.set(pluginId, performance.now());
}

/** Plugins whose entry in the sidebar was pressed, and that have opened no page since */
const pressedEntries = new Set<string>();

export function recordEntryPress(pluginId: string): void {
  recordPluginUse(pluginId);
  pressedEntries.add(pluginId);
}

/** One press answers for one page. */
export function takeEntryPress(pluginId: string): boolean {
  return pressedEntries.delete(pluginId);
}

export function wasPluginUsedLately(pluginId: string): boolean {
  const last = lastUses.get(pluginId);
  return last !== undefined && performance.now() - last < USE_LASTS_MS;
}

/** What comes next of the plugin has to be asked for. */
export function turnPluginAway(pluginId: string): void {
  turnedAway.set(pluginId, performance.now() - CLOSING_MS);
}

/** Whether a sheet or a question of the plugin may come up now. */
export function mayPluginInterrupt(pluginId: string): boolean {
  const since = turnedAway.get(pluginId);
  if (since === undefined) return true;
  if (!wasPluginUsedLately(pluginId) || (lastUses.get(pluginId) ?? 0) < since) return false;
  turnedAway.delete(pluginId);
  return true;
}
