import { NOTES_AND_RELAYS_KEYS } from "./notesAndRelays.ts";
import { PEOPLE_AND_MESSAGES_KEYS } from "./peopleAndMessages.ts";
import { SETTINGS_AND_KEYS_KEYS } from "./settingsAndKeys.ts";
import { ENGLISH } from "./texts.ts";

/** Every key that a complete catalogue translates. For translators and tests; the client never loads it. */
export function listKeys(): string[] {
  return [
    ...NOTES_AND_RELAYS_KEYS,
    ...PEOPLE_AND_MESSAGES_KEYS,
    ...SETTINGS_AND_KEYS_KEYS,
    ...Object.keys(ENGLISH),
  ];
}
