import { readEnv } from "../env.ts";
import { setClockBy } from "../utils/serverClock.ts";
import { leaveUncounted } from "./distressReloads.ts";
import { hasJustReloaded, noteReload } from "./ownReloads.ts";
import { isPageHeld } from "./pageHold.ts";
import { afterLockedWork } from "./tabLock.ts";

const LAST_RELOAD_KEY = "version-check-last-reload";

async function fetchDeployedVersion(): Promise<string | undefined> {
  try {
    const response = await fetch("/version.json", { cache: "no-store" });
    setClockBy(response);
    if (!response.ok) return undefined;
    const body: unknown = await response.json();
    if (typeof body !== "object" || body === null || !("version" in body)) return undefined;
    return typeof body.version === "string" ? body.version : undefined;
  } catch {
    return undefined;
  }
}

const TEXT_FIELDS =
  "textarea, input:not([type]), input:is([type=text], [type=search], [type=url], [type=email])";

/** Whether a reload now could lose what somebody is writing, or the place down to which they have read. */
function isPageInUse(): boolean {
  if (window.scrollY > 0 || isPageHeld() || document.querySelector("dialog[open]")) return true;
  const fields = document.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>(TEXT_FIELDS);
  const isWritten = [...fields].some(
    (field) => field.value.trim() !== "" && (field instanceof HTMLTextAreaElement || field.checkVisibility()),
  );
  if (isWritten) return true;
  const editables = document.querySelectorAll('[contenteditable]:not([contenteditable="false"])');
  return [...editables].some((element) => element.textContent?.trim() !== "");
}

/** Reloads the page when another version of the client is deployed than the one that runs. */
export async function checkDeployedVersion(reload = () => window.location.reload()): Promise<void> {
  const runningVersion = readEnv().version;
  const deployedVersion = await fetchDeployedVersion();
  if (deployedVersion === undefined || deployedVersion === runningVersion) return;

  if (hasJustReloaded(LAST_RELOAD_KEY)) {
    console.warn(
      `Deployed version ${deployedVersion} differs from running version ${runningVersion}, but a reload was already attempted recently - skipping`,
    );
    return;
  }
  afterLockedWork(() => {
    if (isPageInUse() || !noteReload(LAST_RELOAD_KEY)) return;
    leaveUncounted();
    reload();
  });
}

/** Checks now and whenever somebody comes back to the page. */
export function watchDeployedVersion(): void {
  void checkDeployedVersion();
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "visible") void checkDeployedVersion();
  });
  window.addEventListener("pageshow", (event) => {
    if (event.persisted) void checkDeployedVersion();
  });
}
