import type { RefObject } from "preact";
import { useContext, useLayoutEffect, useRef, useState } from "preact/hooks";
import { getCurrentAccountKey } from "../../storage/accounts.ts";
import { unsentTexts } from "../../storage/unsentTexts.ts";
import { attempt } from "../../util/attempt.ts";
import { isRecord } from "../../util/isRecord.ts";
import type { GraphemeInput } from "../graphemeInput.ts";
import { TypedTextContext } from "./typedText.ts";

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;
type Values = Readonly<Record<string, string | boolean>>;

const KEEP_DELAY_MS = 1000;
const FIELDS = "input[type=text], input[type=checkbox], input[type=radio], textarea, select";

const isBox = (field: Field): field is HTMLInputElement =>
  field.type === "checkbox" || field.type === "radio";

/** Boxes of one name differ by what they stand for. */
const getFieldName = (field: Field) => (isBox(field) ? `${field.name} ${field.value}` : field.name);

const getKey = (name: string) => `texts ${attempt(getCurrentAccountKey)} ${name}`;
const getSeenKey = (name: string) => `${getKey(name)} seen`;
const getTriesKey = (name: string) => `${getKey(name)} try`;

/** "fields[0][name]" and "fields[1][name]" belong together: rows can change places. */
const getGroup = (name: string) => name.split("[")[0] ?? "";

/** What somebody has changed. The rest may have been changed on another device before the form is opened next. */
function findChanged(values: Values, start: Values): Values {
  const isChanged = (name: string) => values[name] !== start[name];
  const changed = new Set(
    Object.keys({ ...start, ...values })
      .filter(isChanged)
      .map(getGroup),
  );
  return Object.fromEntries(Object.entries(values).filter(([name]) => changed.has(getGroup(name))));
}

function putBack(field: Field, kept: unknown): void {
  if (isBox(field)) {
    // Of several radio buttons the chosen one speaks for all.
    if (typeof kept !== "boolean" || kept === field.checked || (field.type === "radio" && !kept)) return;
    field.checked = kept;
  } else {
    if (typeof kept !== "string" || kept === field.value) return;
    // Two texts may be longer than one is allowed to be; none is cut off.
    field.closest<GraphemeInput>("grapheme-input")?.makeRoom(kept);
    field.value = kept;
  }
  for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }));
}

/** What somebody had changed in the fields of a form, by their names, when the page ended around it */
export const readKeptTexts = (name: string) => unsentTexts.getJSON(getKey(name), isRecord);

/** What had stood in that form before */
export const readSeenTexts = (name: string) => unsentTexts.getJSON(getSeenKey(name), isRecord);

/** Another device may have written into a text that was being changed here: both are there then, to choose from. */
function joinTexts(now: unknown, seen: unknown, kept: unknown): unknown {
  if (typeof now !== "string" || typeof seen !== "string" || typeof kept !== "string") return kept;
  return now.trim() && now !== seen && !kept.includes(now) ? `${now}\n${kept}` : kept;
}

/**
 * For a form in a sheet: phones end hidden pages without a word, and what was typed is there again when the same form is opened
 * next, with all that was chosen around it. Whoever closes it is done with it.
 */
export function useKeptTexts(name: string): RefObject<HTMLFormElement> {
  const form = useRef<HTMLFormElement>(null);
  const typedText = useContext(TypedTextContext);

  useLayoutEffect(() => {
    const getFields = () => [...(form.current?.querySelectorAll<Field>(FIELDS) ?? [])];
    const getValues = (): Values =>
      Object.fromEntries(
        getFields().map((field) => [getFieldName(field), isBox(field) ? field.checked : field.value]),
      );
    const kept = readKeptTexts(name) ?? {};
    const seenThen = readSeenTexts(name) ?? {};
    const shown = getValues();
    // What was kept once is kept again when the page ends once more.
    const start = Object.fromEntries(Object.entries(shown).filter(([field]) => !Object.hasOwn(kept, field)));
    for (const field of getFields()) {
      const text = kept[getFieldName(field)];
      const isLong = field instanceof HTMLTextAreaElement;
      putBack(field, isLong ? joinTexts(field.value, seenThen[field.name], text) : text);
    }
    const keep = () => {
      // What is deleted by hand must not come back.
      if (!typedText?.isPresent() && !readKeptTexts(name)) return;
      unsentTexts.setJSON(getKey(name), findChanged(getValues(), start));
      unsentTexts.setJSON(getSeenKey(name), { ...seenThen, ...shown });
    };
    let timer: ReturnType<typeof setTimeout> | undefined;
    // A page that runs out of memory isn't hidden first.
    const keepSoon = () => {
      timer ??= setTimeout(() => {
        timer = undefined;
        keep();
      }, KEEP_DELAY_MS);
    };
    // Browsers let Back be held only so often. Then the page goes at once, and the form with it: nobody has closed that.
    let isLeaving = false;
    const { hash } = location;
    const noteStep = () => {
      isLeaving = location.hash !== hash;
      setTimeout(() => (isLeaving = false));
    };
    const end = new AbortController();
    // Before those who draw the page of the address
    addEventListener("popstate", noteStep, { capture: true, signal: end.signal });
    form.current?.addEventListener("input", keepSoon, { signal: end.signal });
    document.addEventListener("visibilitychange", keep, { signal: end.signal });
    return () => {
      end.abort();
      clearTimeout(timer);
      if (isLeaving && typedText?.isPresent()) keep();
      else for (const key of [getKey(name), getSeenKey(name), getTriesKey(name)]) unsentTexts.del(key);
    };
  }, []);

  return form;
}

/** What has gone out and was not confirmed */
export interface Tries {
  titles: readonly string[];
  /** What was there before, and so isn't theirs */
  listedIDs: readonly string[];
  /** Of a filter: its new keywords */
  keywords?: readonly string[];
}

const isTries = (value: unknown): value is Tries =>
  isRecord(value) && Array.isArray(value.titles) && Array.isArray(value.listedIDs);

/**
 * What the form of `useKeptTexts` has to know of tries whose answers got lost, also with the page: by that it finds what they
 * have made.
 */
export function useTries(form: RefObject<HTMLFormElement>, name: string) {
  const [kept] = useState(() => unsentTexts.getJSON(getTriesKey(name), isTries) ?? undefined);
  const tries = useRef(kept);
  return {
    /** Whoever finds the form filled with what they have by now, and gives it another title, wants another thing. */
    read(title: string): Tries | undefined {
      if (tries.current === kept && !kept?.titles.includes(title)) tries.current = undefined;
      return tries.current;
    },
    note(title: string, { titles, ...others }: Tries): void {
      tries.current = { titles: [...titles, title], ...others };
      // One that was closed meanwhile leaves nothing to the next.
      if (form.current) unsentTexts.setJSON(getTriesKey(name), tries.current);
    },
  };
}
