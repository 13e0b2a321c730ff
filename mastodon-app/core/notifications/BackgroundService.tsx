import { useEffect, useRef, useState } from "preact/hooks";
import { useHotkeys } from "react-hotkeys-hook";
import { clientApi } from "../api/clients.ts";
import { initPreferences } from "../api/initClients.ts";
import { t } from "../i18n/t.ts";
import { showToastNotice } from "../kit/toasts/showToastNotice.ts";
import { useInterval } from "../kit/useInterval.ts";
import { useLoggedIn } from "../start/loggedIn.ts";
import { usePageVisibility } from "../start/usePageVisibility.ts";
import { states } from "../state/states.ts";
import { hasPreferences } from "../storage/preferences.ts";
import { fetchWhole } from "../util/fetchWhole.ts";
import { isRecord } from "../util/isRecord.ts";
import { watchNotifications } from "./watchNotifications.ts";

/** A page that was hidden for a moment only goes on as if it had not been. */
const HIDDEN_AFTER_MS = 20_000;
const VERSION_INTERVAL_MS = 1_800_000;
const VERSION_STALE_MS = 3_600_000;

/**
 * What goes on whichever page is open: new notifications, what the user's other devices have set, new versions of the
 * client, and the key that cloaks it.
 */
export function BackgroundService() {
  const isLoggedIn = useLoggedIn();
  const isVisible = useVisibleLately();
  const connections = useNetworkReturns();
  useVersionChecks(isVisible);
  useHotkeys("*", handleKey);

  // The start of the page asks as well, but not again when it gets no answer.
  const isStart = useRef(true);
  useEffect(() => {
    if (!isLoggedIn || !isVisible) return;
    if (!isStart.current || !hasPreferences()) void initPreferences(clientApi().client);
    isStart.current = false;
  }, [isLoggedIn, isVisible, connections]);

  useEffect(
    () => (isLoggedIn && isVisible ? watchNotifications() : undefined),
    [isLoggedIn, isVisible, connections],
  );
  return null;
}

function handleKey({ key, code, shiftKey, altKey, ctrlKey, metaKey }: KeyboardEvent): void {
  // Where Alt changes the character no key produces a K.
  const isK = key.toLowerCase() === "k" || code === "KeyK";
  if (!isK || !shiftKey || !altKey || ctrlKey || metaKey) return;
  const { settings } = states;
  settings.cloakMode = !settings.cloakMode;
  showToastNotice(settings.cloakMode ? t("Cloak mode enabled") : t("Cloak mode disabled"));
}

function useVisibleLately(): boolean {
  const [isVisible, setVisible] = useState(true);
  const hiding = useRef<ReturnType<typeof setTimeout> | null>(null);
  usePageVisibility((isShown) => {
    clearTimeout(hiding.current ?? undefined);
    if (isShown) setVisible(true);
    else hiding.current = setTimeout(() => setVisible(false), HIDDEN_AFTER_MS);
  });
  useEffect(() => () => clearTimeout(hiding.current ?? undefined), []);
  return isVisible;
}

/** How often the network has come back. A stream can stay silent without ending after that. */
function useNetworkReturns(): number {
  const [returns, setReturns] = useState(0);
  useEffect(() => {
    const count = () => setReturns((known) => known + 1);
    addEventListener("online", count);
    return () => removeEventListener("online", count);
  }, []);
  return returns;
}

function useVersionChecks(isVisible: boolean): void {
  const checkedAtMs = useRef(Number.NEGATIVE_INFINITY);
  const check = () => {
    checkedAtMs.current = Date.now();
    void readVersion();
  };
  useInterval(check, isVisible && VERSION_INTERVAL_MS);
  usePageVisibility((isShown) => {
    if (isShown && Date.now() - checkedAtMs.current > VERSION_STALE_MS) check();
  });
}

/** Learns which version the server offers by now. */
async function readVersion(): Promise<void> {
  const version: unknown = await fetchWhole("./version.json", (answer) => answer.json()).catch(
    () => undefined,
  );
  if (isRecord(version)) states.appVersion = version;
}
