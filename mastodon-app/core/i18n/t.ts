import { findMessage, nameMessage } from "../../locales/catalogs.ts";
import { fillMessage } from "./fillMessage.ts";

declare const isMessage: unique symbol;

/** An English text marked with `msg`, to be translated when it is shown. */
export type Message = string & { readonly [isMessage]: true };

/** A text that stands in the code itself, where the build can find it, or one that was marked there. */
export type Written<Text extends string> = string extends Text ? never : Text;

type TextValue = string | number | null | undefined;

/** By name, or as a list for the arguments {0}, {1}, … */
export type TextValues = Readonly<Record<string, TextValue>> | readonly TextValue[];

/**
 * Gives an English text in the interface language: `t("Unfollowed #{hashtag}", { hashtag })`. Look texts up while
 * drawing; the component is then drawn again when the language changes.
 */
export function t<Text extends string>(text: Written<Text>, values?: TextValues): string {
  const { filled, fill } = fillMessage(findMessage(text), values);
  return fill(filled).join("");
}

/**
 * Marks an English text for tables that are made once: `const LABELS = { public: msg("Public") }`, then
 * `t(LABELS.public)`. Give an `id` where one English word has two meanings, or where the text's id is fixed.
 */
export function msg(text: string, id?: string): Message;
export function msg(text: string, id?: string): string {
  return id ? nameMessage(text, id) : text;
}
