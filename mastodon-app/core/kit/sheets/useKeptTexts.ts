import type { RefObject } from "preact";
import { useContext, useLayoutEffect, useRef } from "preact/hooks";
import { getCurrentAccountKey } from "../../storage/accounts.ts";
import { unsentTexts } from "../../storage/unsentTexts.ts";
import { attempt } from "../../util/attempt.ts";
import { isRecord } from "../../util/isRecord.ts";
import { TypedTextContext } from "./typedText.ts";

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;
type Values = Readonly<Record<string, string | boolean>>;

const FIELDS = "input[type=text], input[type=checkbox], input[type=radio], textarea, select";

const isBox = (field: Field): field is HTMLInputElement =>
  field.type === "checkbox" || field.type === "radio";

/** Boxes of one name differ by what they stand for. */
const getFieldName = (field: Field) => (isBox(field) ? `${field.name} ${field.value}` : field.name);

const getKey = (name: string) => `texts ${attempt(getCurrentAccountKey)} ${name}`;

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
    field.value = kept;
  }
  for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }));
}

/** What somebody had changed in the fields of a form, by their names, when the page ended around it */
export const readKeptTexts = (name: string) => unsentTexts.getJSON(getKey(name), isRecord);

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
    // What was kept once is kept again when the page ends once more.
    const start = Object.fromEntries(
      Object.entries(getValues()).filter(([field]) => !Object.hasOwn(kept, field)),
    );
    for (const field of getFields()) putBack(field, kept[getFieldName(field)]);
    const keep = () => {
      if (document.visibilityState === "visible" || !typedText?.isPresent()) return;
      unsentTexts.setJSON(getKey(name), findChanged(getValues(), start));
    };
    document.addEventListener("visibilitychange", keep);
    return () => {
      document.removeEventListener("visibilitychange", keep);
      unsentTexts.del(getKey(name));
    };
  }, []);

  return form;
}
