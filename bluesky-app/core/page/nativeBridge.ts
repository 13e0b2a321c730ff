/**
 * The host app's native shell, as far as the client uses it. The shell puts `nativeShell` on the page before
 * any script runs; on an ordinary site there is none. Nothing here ever fails: the page works without a shell.
 */
export interface NativeShell {
  isNativePlatform(): boolean;
  setStatusBarColor?(color: string): unknown;
  playHapticImpact?(strength: HapticStrength): unknown;
}

export type HapticStrength = "light" | "medium";

interface ShellWindow {
  nativeShell?: NativeShell;
  webkit?: { messageHandlers?: Record<string, { postMessage(message: unknown): unknown } | undefined> };
}

const shellWindow: ShellWindow = globalThis as ShellWindow;

/** Runs a call into the shell; what it throws or rejects with is of no interest to the page. */
function attempt(call: () => unknown): void {
  try {
    Promise.resolve(call()).catch(() => {});
  } catch {
    // The shell may be older than the page and refuse the call.
  }
}

export function isInNativeShell(): boolean {
  try {
    return shellWindow.nativeShell?.isNativePlatform() === true;
  } catch {
    return false;
  }
}

/** `color` is a computed colour text, such as `rgb(255, 255, 255)`. */
export function setStatusBarColor(color: string): void {
  if (isInNativeShell()) attempt(() => shellWindow.nativeShell?.setStatusBarColor?.(color));
}

export function playHapticImpact(strength: HapticStrength): void {
  if (isInNativeShell()) attempt(() => shellWindow.nativeShell?.playHapticImpact?.(strength));
}

/** Posts to the shell's script message handler of that name, when there is one. */
export function postToShell(handlerName: string, message: unknown): void {
  if (!isInNativeShell()) return;
  attempt(() => shellWindow.webkit?.messageHandlers?.[handlerName]?.postMessage(message));
}
