import type { RefObject } from "preact";
import { useContext, useLayoutEffect, useRef } from "preact/hooks";
import { getCurrentAccountKey } from "../../storage/accounts.ts";
import { unsentTexts } from "../../storage/unsentTexts.ts";
import { attempt } from "../../util/attempt.ts";
import { isRecord } from "../../util/isRecord.ts";
import { TypedTextContext } from "./typedText.ts";

type Texts = Readonly<Record<string, string>>;

const getKey = (name: string) => `texts ${attempt(getCurrentAccountKey)} ${name}`;

/** "fields[0][name]" and "fields[1][name]" belong together: rows can change places. */
const getGroup = (name: string) => name.split("[")[0] ?? "";

/** What somebody has changed. The rest may have been changed on another device before the form is opened next. */
function findChanged(texts: Texts, start: Texts): Texts {
  const isChanged = (name: string) => texts[name] !== start[name];
  const changed = new Set(
    Object.keys({ ...start, ...texts })
      .filter(isChanged)
      .map(getGroup),
  );
  return Object.fromEntries(Object.entries(texts).filter(([name]) => changed.has(getGroup(name))));
}

/** What somebody had changed in the fields of a form, by their names, when the page ended around it */
export const readKeptTexts = (name: string) => unsentTexts.getJSON(getKey(name), isRecord);

/**
 * For a form in a sheet: phones end hidden pages without a word, and what was typed is there again when the same form is opened
 * next. Whoever closes it is done with it.
 */
export function useKeptTexts(name: string): RefObject<HTMLFormElement> {
  const form = useRef<HTMLFormElement>(null);
  const typedText = useContext(TypedTextContext);

  useLayoutEffect(() => {
    const getFields = () =>
      form.current?.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>("input[type=text], textarea") ??
      [];
    const getTexts = (): Texts =>
      Object.fromEntries([...getFields()].map((field) => [field.name, field.value]));
    const start = getTexts();
    const kept = readKeptTexts(name) ?? {};
    for (const field of getFields()) {
      const text = kept[field.name];
      if (typeof text !== "string" || text === field.value) continue;
      field.value = text;
      field.dispatchEvent(new Event("input", { bubbles: true }));
    }
    const keep = () => {
      if (document.visibilityState === "visible" || !typedText?.isPresent()) return;
      unsentTexts.setJSON(getKey(name), findChanged(getTexts(), start));
    };
    document.addEventListener("visibilitychange", keep);
    return () => {
      document.removeEventListener("visibilitychange", keep);
      unsentTexts.del(getKey(name));
    };
  }, []);

  return form;
}
