import { config } from "../config.ts";

/** Relays recommended to speakers of a language, "pt-BR" for instance; none for most languages. */
export function getRelaysForLanguage(language: string): string[] {
  const prefix = Object.keys(config.languageRelayUrls).find((code) => language.startsWith(code));
  return [...(config.languageRelayUrls[prefix ?? ""] ?? [])];
}
