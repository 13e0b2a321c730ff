import { isNative, isStandalonePWA } from "../utils/device.ts";
import { onceShown } from "./drawnAhead.ts";

/**
 * A plugin can hide, cover or block every way to switch it off. What no plugin can take away is loading the page anew:
 * whoever does so three times in a row, each time soon after plugins have come, gets the page without them.
 */
interface Row {
  count: number;
  /** When plugins came to the newest page; null before that. */
  pluginsCameAtMs: number | null;
}

const KEY = "plugin-reloads";
const ROW_LENGTH = 3;
const SOON_MS = 15_000;
const NO_ROW: Row = { count: 0, pluginsCameAtMs: null };

/** Where the client is installed a page may have no reload, and its closing ends what belongs to the tab. */
const isInstalled = () => isStandalonePWA() || isNative();
const getStore = () => (isInstalled() ? localStorage : sessionStorage);

function readRow(): Row {
  try {
    const { count, pluginsCameAtMs } = Object(JSON.parse(getStore().getItem(KEY) ?? "{}"));
    return {
      count: Number(count) || 0,
      pluginsCameAtMs: typeof pluginsCameAtMs === "number" ? pluginsCameAtMs : null,
    };
  } catch {
    return NO_ROW;
  }
}

function writeRow(row: Row): void {
  try {
    getStore().setItem(KEY, JSON.stringify(row));
  } catch {
    // No room: then this start isn't counted.
  }
}

function wasReloaded(): boolean {
  const [navigation] = performance.getEntriesByType("navigation");
  return navigation instanceof PerformanceNavigationTiming && navigation.type === "reload";
}

/** Belongs at the very start of a page: on a slow line it may be loaded anew before the client's code is there. */
export function countStart(): void {
  const { count, pluginsCameAtMs } = readRow();
  if (pluginsCameAtMs === null) return;
  // From when the page was asked for, not from when it came.
  const waitedMs = Date.now() - performance.now() - pluginsCameAtMs;
  if (waitedMs > SOON_MS) writeRow(NO_ROW);
  else {
    const isCounted = waitedMs >= 0 && (isInstalled() || wasReloaded());
    writeRow({ count: count + (isCounted ? 1 : 0), pluginsCameAtMs: null });
  }
}

let areNoted = false;

/** Plugins are about to have an effect on this page. */
export function notePluginsOnPage(): void {
  if (areNoted) return;
  areNoted = true;
  onceShown(() => writeRow({ ...readRow(), pluginsCameAtMs: Date.now() }));
}

/** For whatever loads a page without the user's wish: it is no sign of distress. */
export function leaveUncounted(): void {
  const row = readRow();
  if (row.pluginsCameAtMs !== null) writeRow({ ...row, pluginsCameAtMs: null });
}

/** Whether this start is to do without plugins. The next row begins from nothing. */
export function takeDistress(): boolean {
  if (readRow().count < ROW_LENGTH) return false;
  writeRow(NO_ROW);
  return true;
}
