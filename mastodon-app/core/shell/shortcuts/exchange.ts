import { compressToEncodedURIComponent, decompressFromEncodedURIComponent } from "lz-string";
import { clientApi } from "../../api/clients.ts";
import type { Shortcut } from "../../state/states.ts";
import { getCurrentAccountID } from "../../storage/accounts.ts";
import { attempt } from "../../util/attempt.ts";
import { isRecord } from "../../util/isRecord.ts";
import { SHORTCUTS_LIMIT } from "./shortcutTypes.ts";

type Shortcuts = readonly (Shortcut | null)[];

const BLOCK = /<mirelo-shortcuts-settings>(.*)<\/mirelo-shortcuts-settings>/;

/** The list as a short text that other devices read; empty without shortcuts. */
export function writeCode(shortcuts: Shortcuts): string {
  const known = shortcuts.filter(Boolean);
  return known.length > 0 ? compressToEncodedURIComponent(JSON.stringify(known)) : "";
}

/** Every other entry is an empty one; readers skip those. */
const isShortcut = (entry: unknown): entry is Shortcut => isRecord(entry) && typeof entry.type === "string";

/** Reads such a text, or the plain JSON of a list. Null when it is neither. */
export function readCode(text: string): (Shortcut | null)[] | null {
  const readings = [() => JSON.parse(decompressFromEncodedURIComponent(text) ?? ""), () => JSON.parse(text)];
  for (const read of readings) {
    const list: unknown = attempt(read);
    if (Array.isArray(list)) return list.map((entry) => (isShortcut(entry) ? entry : null));
  }
  return null;
}

/** Whether the list has this shortcut already, as far as the reader sees. */
export function isKnownShortcut(shortcut: Shortcut, current: Shortcuts): boolean {
  return current.some(
    (known) =>
      known && Object.entries(known).every(([key, value]) => !shortcut[key] || shortcut[key] === value),
  );
}

export interface Appended {
  shortcuts: (Shortcut | null)[];
  /** How many the list had not */
  newCount: number;
  /** Whether some found no place */
  isCut: boolean;
}

/** Adds what is new while there is room; nothing that the user has goes away. */
export function appendShortcuts(current: Shortcuts, imported: Shortcuts): Appended {
  const isSame = (known: Shortcut | null, shortcut: Shortcut) =>
    known !== null && Object.entries(known).every(([key, value]) => shortcut[key] === value);
  const fresh = imported.filter((shortcut) => shortcut && !current.some((known) => isSame(known, shortcut)));
  const room = Math.max(0, SHORTCUTS_LIMIT - current.filter(Boolean).length);
  return {
    shortcuts: [...current, ...fresh.slice(0, room)],
    newCount: fresh.length,
    isCut: fresh.length > room,
  };
}

async function readOwnNote() {
  const { masto } = clientApi();
  const id = getCurrentAccountID() ?? "";
  const [relationship] = await masto.v1.accounts.relationships.fetch({ id: [id] });
  return { masto, id, relationship };
}

/** The code that the account keeps in its private note on itself. */
export async function downloadCode(): Promise<string | undefined> {
  const { relationship } = await readOwnNote();
  const [, json] = BLOCK.exec(relationship?.note ?? "") ?? [];
  if (!json) return undefined;
  const { data } = JSON.parse(json);
  return typeof data === "string" ? data : undefined;
}

/** Puts the code into that note and leaves the user's own text in it as it is. */
export async function uploadCode(code: string, beforeWriting: () => void): Promise<boolean> {
  const { masto, id, relationship } = await readOwnNote();
  if (!relationship) return false;
  const json = JSON.stringify({ v: "1", dt: Date.now(), data: code });
  const block = `<mirelo-shortcuts-settings>${json}</mirelo-shortcuts-settings>`;
  const note = relationship.note ?? "";
  const comment = BLOCK.test(note) ? note.replace(BLOCK, () => block) : `${note}\n\n\n${block}`;
  beforeWriting();
  await masto.v1.accounts.$select(id).note.create({ comment });
  return true;
}
