/*
 * Draws two keys in a translatable sentence, so that each language can place its words around
 * them.
 */
import { RichText } from "../i18n/RichText.tsx";
import { msg } from "../i18n/t.ts";

const SEQUENCE = msg("<0>{key1}</0> then <1>{key2}</1>", "Qh-0sm");

/** Two keys, one after the other. */
export function KeySequence({ key1, key2 }: { key1: string; key2: string }) {
  return <RichText text={SEQUENCE} values={{ key1, key2 }} components={[<kbd key="0" />, <kbd key="1" />]} />;
}
