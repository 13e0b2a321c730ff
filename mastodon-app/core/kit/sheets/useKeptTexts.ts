import type { RefObject } from "preact";
import { useContext, useLayoutEffect, useRef } from "preact/hooks";
import { getCurrentAccountKey } from "../../storage/accounts.ts";
import { store } from "../../storage/store.ts";
import { attempt } from "../../util/attempt.ts";
import { isRecord } from "../../util/isRecord.ts";
import { TypedTextContext } from "./typedText.ts";

const getKey = (name: string) => `texts ${attempt(getCurrentAccountKey)} ${name}`;

/** What stood in the fields of a form, by their names, when the page ended around it */
export const readKeptTexts = (name: string) => store.session.getJSON(getKey(name), isRecord);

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
    const kept = readKeptTexts(name) ?? {};
    for (const field of getFields()) {
      const text = kept[field.name];
      if (typeof text !== "string" || text === field.value) continue;
      field.value = text;
      field.dispatchEvent(new Event("input", { bubbles: true }));
    }
    const keep = () => {
      if (document.visibilityState === "visible" || !typedText?.isPresent()) return;
      const texts = [...getFields()].map((field) => [field.name, field.value]);
      store.session.setJSON(getKey(name), Object.fromEntries(texts));
    };
    document.addEventListener("visibilitychange", keep);
    return () => {
      document.removeEventListener("visibilitychange", keep);
      store.session.del(getKey(name));
    };
  }, []);

  return form;
}
