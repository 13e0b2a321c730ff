import { readEnv } from "../core/env.ts";
import { silenceTriggerLogs } from "../core/signals.ts";
import { enableErrorLogs } from "./errorLogs.ts";

function areDebugToolsWanted(): boolean {
  const { environment, playwright } = readEnv();
  if (environment === "development" && !playwright) return true;
  return new URLSearchParams(window.location.search).has("enable-debug");
}

/**
 * Shows errors and the running version on the page, for devices without a console. The console's own log of why
 * effects run is also kept only where these are wanted.
 */
export function startDebugTools(): void {
  if (!areDebugToolsWanted()) {
    silenceTriggerLogs();
    return;
  }
  enableErrorLogs();
  const { version, gitCommit } = readEnv();
  const overlay = document.createElement("div");
  overlay.className = "dev-version-overlay";
  overlay.textContent = `v${version} - ${gitCommit}`;
  document.body.append(overlay);
}
