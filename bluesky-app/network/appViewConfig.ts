import { AppViewConfig, DEFAULT_APP_VIEW_CONFIGS } from "../core/config.ts";

const STORAGE_KEY = "appview-config";
const RESET_PARAMETER = "reset-appview";
export const CUSTOM_APP_VIEW_CONFIG_ID = "custom";

/** Which app view and chat service the account's data server forwards requests to. */
export interface AppViewChoice {
  id: string;
  appViewServiceDid: string;
  chatServiceDid: string;
}

/** A service is named by who runs it and which of theirs it is, as in "did:web:api.example#bsky_appview". */
const isServiceName = (value: unknown): value is string =>
  typeof value === "string" && /^did:[a-z0-9]+:[^\s#]+#[^\s#]+$/.test(value);

export function isValidAppViewConfig(config: unknown): config is AppViewChoice {
  if (typeof config !== "object" || config === null) return false;
  const { id, appViewServiceDid, chatServiceDid } = config as Partial<Record<keyof AppViewChoice, unknown>>;
  const isKnownId =
    id === CUSTOM_APP_VIEW_CONFIG_ID || DEFAULT_APP_VIEW_CONFIGS.some((preset) => preset.id === id);
  return isKnownId && isServiceName(appViewServiceDid) && isServiceName(chatServiceDid);
}

const onlyChoice = ({ id, appViewServiceDid, chatServiceDid }: AppViewChoice): AppViewChoice => ({
  id,
  appViewServiceDid,
  chatServiceDid,
});

function readStoredConfig(): unknown {
  try {
    return JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "null");
  } catch {
    return null;
  }
}

export function getAppViewConfig(): AppViewChoice {
  const stored = readStoredConfig();
  return onlyChoice(isValidAppViewConfig(stored) ? stored : AppViewConfig.BLUESKY);
}

export function setAppViewConfig(config: unknown): void {
  if (!isValidAppViewConfig(config)) throw new Error("Invalid app view config");
  localStorage.setItem(STORAGE_KEY, JSON.stringify(onlyChoice(config)));
}

function resetAppViewConfig(): void {
  localStorage.removeItem(STORAGE_KEY);
}

/**
 * A way back from an app view that does not work: the address can ask for the default one. The reader decides, as
 * anybody can have written the link.
 */
export function handleAppViewResetQueryParam(): boolean {
  const url = new URL(location.href);
  if (!url.searchParams.has(RESET_PARAMETER)) return false;
  if (window.confirm("The address that you opened goes back to the default App View. Do that now?")) {
    resetAppViewConfig();
  }
  url.searchParams.delete(RESET_PARAMETER);
  history.replaceState(history.state, "", url.href);
  return true;
}
