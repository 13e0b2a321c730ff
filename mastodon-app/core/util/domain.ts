import { toUnicode as decode } from "punycode/";
import { attempt } from "./attempt.ts";
import { memoize } from "./memoize.ts";
import "./gapFillers.ts";

/** Reads an address from outside; null when it is none. */
export function parseURL(text: string | null | undefined, base?: string): URL | null {
  return text ? URL.parse(text, base) : null;
}

/** The name of a server, or of somebody there, as people write it. Strangers can choose names that stand for nothing. */
export const toUnicode = (name: string): string => attempt(() => decode(name)) ?? name;

/** The host of an address as people write it: "bücher.example" for "https://www.xn--bcher-kva.example/". */
export const getDomain = memoize((address: string): string => {
  const host = parseURL(address)?.hostname ?? "";
  return toUnicode(host.replace(/^www\./, ""));
});

/** The server that somebody means with "https://A.example/@ann", "@ann@a.example" or " a.example ". */
export function cleanServerName(text: string): string {
  // Japanese and Chinese keyboards write wide letters and a full stop of their own.
  const name = text
    .normalize("NFKC")
    .replaceAll("。", ".")
    .trim()
    .toLowerCase()
    .replace(/^[a-z]+:\/\//, "")
    .replace(/[/?#].*$/s, "")
    .replace(/^.*@/, "")
    .replace(/\s/g, "");
  // Servers call themselves by the ASCII form of their name.
  return (name.includes(".") && parseURL(`https://${name}`)?.host) || name;
}
