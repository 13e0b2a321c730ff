import { subscribe } from "valtio";
import { store } from "../storage/store.ts";
import { isRecord } from "../util/isRecord.ts";
import { DEFAULT_SETTINGS, type Settings, type Shortcut, type States, states } from "./states.ts";

const HIDE_LANGUAGES = "settings-contentTranslationHideLanguages";

/** What is stored under each key as far as this page knows: only what was changed here is written. */
const known = new Map<string, string>();
let isLoaded = false;
let shortcutHolders = 0;

/** Takes what the current account has chosen into `states`. */
export function loadAccountSettings(): void {
  isLoaded = true;
  states.notificationsLast = take("notificationsLast", isNotification, null);
  states.shortcuts = take("shortcuts", isShortcuts, []);
  for (const [name, usual] of Object.entries(DEFAULT_SETTINGS)) {
    const isChosen = (value: unknown): value is typeof usual => isOfKind(value, usual);
    Object.assign(states.settings, { [name]: take(`settings-${name}`, isChosen, structuredClone(usual)) });
  }
}

/**
 * Keeps the shortcuts and how they are shown out of the storage while others than the user's own stand in their
 * place. Gives a function that ends it and brings the user's own back.
 */
export function holdShortcuts(): () => void {
  shortcutHolders++;
  return () => {
    shortcutHolders--;
    if (isLoaded && shortcutHolders === 0) loadAccountSettings();
  };
}

subscribe(states, (changes) => {
  for (const [, [member, name]] of changes) {
    if (member === "notificationsLast" || member === "shortcuts") write(member, states[member]);
    if (member === "settings" && isSetting(name)) writeSetting(name);
  }
});

function writeSetting(name: keyof Settings): void {
  // An earlier form of `shortcutsViewMode`, which is only read.
  if (name === "shortcutsColumnsMode") return;
  const value = states.settings[name];
  write(`settings-${name}`, typeof DEFAULT_SETTINGS[name] === "boolean" ? Boolean(value) : value);
}

function write(key: string, value: unknown): void {
  if (shortcutHolders > 0 && (key === "shortcuts" || key === "settings-shortcutsViewMode")) return;
  const text = JSON.stringify(value);
  if (known.get(key) === text) return;
  known.set(key, text);
  store.account.set(key, value);
}

function take<Value>(key: string, isValid: (value: unknown) => value is Value, usual: Value): Value {
  const value = store.account.get(key, isValid) ?? usual;
  known.set(key, JSON.stringify(value));
  return value;
}

/** Takes what another tab has changed. */
function refresh<Value>(
  key: string,
  isValid: (value: unknown) => value is Value,
  usual: Value,
  show: (value: Value) => void,
): void {
  const before = known.get(key);
  const value = take(key, isValid, usual);
  if (known.get(key) !== before) show(value);
}

function refreshAll(): void {
  if (!isLoaded) return;
  // What another tab has shown is no news in this one either.
  refresh("notificationsLast", isNotification, null, (last) => {
    states.notificationsLast = last;
  });
  // Whoever takes a screenshot may take it of any tab.
  refresh("settings-cloakMode", isSwitch, false, (isOn) => {
    states.settings.cloakMode = isOn;
  });
  if (shortcutHolders > 0) return;
  // Another tab may have added to these lists; the next change here must not put the old ones over that.
  refresh("shortcuts", isShortcuts, [], (shortcuts) => {
    states.shortcuts = shortcuts;
  });
  refresh(HIDE_LANGUAGES, isTextList, [], (hidden) => {
    states.settings.contentTranslationHideLanguages = hidden;
  });
}

globalThis.addEventListener?.("storage", refreshAll);
globalThis.document?.addEventListener("visibilitychange", refreshAll);

function isSetting(name: unknown): name is keyof Settings {
  return typeof name === "string" && Object.hasOwn(DEFAULT_SETTINGS, name);
}

/** Settings that nobody has chosen yet are null or an empty list; all others are true or false. */
function isOfKind(value: unknown, usual: Settings[keyof Settings]): boolean {
  if (Array.isArray(usual)) return isTextList(value);
  return usual === null ? typeof value === "string" && value !== "" : typeof value === typeof usual;
}

const isSwitch = (value: unknown): value is boolean => typeof value === "boolean";

function isTextList(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((text) => typeof text === "string");
}

function isShortcuts(value: unknown): value is (Shortcut | null)[] {
  return Array.isArray(value) && value.every((shortcut) => shortcut === null || isRecord(shortcut));
}

function isNotification(value: unknown): value is States["notificationsLast"] {
  return isRecord(value) && typeof value.id === "string";
}
