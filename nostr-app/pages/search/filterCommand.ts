import type { Filter } from "nostr-tools/filter";
import { decode } from "nostr-tools/nip19";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { normalizeUrl } from "../../services/util/url.ts";
import { isWebsocketUrl } from "../../services/util/urlTests.ts";

const COMMAND = /^(nak )?req /;
const ID_CODE = /^(nevent|note|npub|nprofile)/;

/** Whether somebody asks relays in the words of a command line, as in "req -k 1 relay.example". */
export const isNakCommand = (text: string): boolean => COMMAND.test(text);

export const isHexId = (word: string): boolean => /^[\da-f]{64}$/i.test(word);

/** Splits at blanks outside quotation marks. There is no escape character, and an open quotation runs to the end. */
export function tokenizeCommandLine(text: string): string[] {
  const words: string[] = [];
  let word = "";
  let quote = "";
  for (const character of text) {
    if (quote) {
      if (character === quote) quote = "";
      else word += character;
    } else if (character === '"' || character === "'") quote = character;
    else if (character !== " " && character !== "\t") word += character;
    else if (word) {
      words.push(word);
      word = "";
    }
  }
  return word ? [...words, word] : words;
}

/** Name and value of "t=nostr". The value may hold more of these signs. */
export function splitTagArgument(word: string): [name: string, value: string] | undefined {
  const end = word.indexOf("=");
  return end < 0 ? undefined : [word.slice(0, end), word.slice(end + 1)];
}

/** The id or key that a code names, whichever of both is asked for. */
export function decodeIdArgument(word: string): string | null {
  if (isHexId(word)) return word;
  if (!ID_CODE.test(word)) return null;
  try {
    const code = decode(word);
    if (code.type === "nevent") return code.data.id;
    if (code.type === "nprofile") return code.data.pubkey;
    return code.type === "note" || code.type === "npub" ? code.data : null;
  } catch {
    return null;
  }
}

const addOnce = <T>(list: T[] | undefined, value: T): T[] =>
  list?.includes(value) ? list : [...(list ?? []), value];

function addTag(filter: Filter, name: string, value: string): void {
  filter[`#${name}`] = addOnce(filter[`#${name}`], value);
}

function addEventTag(name: string) {
  return (filter: Filter, value: string) => {
    if (isHexId(value)) addTag(filter, name, value);
  };
}

function addAuthor(filter: Filter, value: string): void {
  const pubkey = decodeIdArgument(value);
  if (pubkey) filter.authors = addOnce(filter.authors, pubkey);
}

function addId(filter: Filter, value: string): void {
  const id = decodeIdArgument(value);
  if (id) filter.ids = addOnce(filter.ids, id);
}

function addKind(filter: Filter, value: string): void {
  if (/^\d+$/.test(value)) filter.kinds = addOnce(filter.kinds, Number(value));
}

function addNamedTag(filter: Filter, value: string): void {
  const [name, tagValue] = splitTagArgument(value) ?? [];
  if (name && tagValue) addTag(filter, name, tagValue);
}

/** What each flag does with the word after it. Words that it can't use are left out in silence. */
const FLAGS = new Map<string, (filter: Filter, value: string) => void>([
  ["--author", addAuthor],
  ["-a", addAuthor],
  ["--id", addId],
  ["-i", addId],
  ["--kind", addKind],
  ["-k", addKind],
  [
    "--search",
    (filter, value) => {
      filter.search = value;
    },
  ],
  ["--tag", addNamedTag],
  ["-t", addNamedTag],
  ["-d", (filter, value) => addTag(filter, "d", value)],
  ["-e", addEventTag("e")],
  ["-p", addEventTag("p")],
]);

/** The request that a command means; null for any other text. */
export function parseNakCommand(text: string): SubRequest | null {
  const command = text.trim();
  if (!isNakCommand(command)) return null;
  const filter: Filter = {};
  const urls = new Set<string>();
  const words = tokenizeCommandLine(command.replace(COMMAND, "")).values();
  for (const word of words) {
    const takeValue = FLAGS.get(word);
    if (takeValue) {
      const { value } = words.next();
      if (value) takeValue(filter, value);
    } else if (!word.startsWith("-")) {
      const url = normalizeUrl(word);
      if (isWebsocketUrl(url)) urls.add(url);
    }
  }
  return { filter, urls: [...urls] };
}

/** A request in one line. The words are those of the protocol, in every language. */
export function summarizeNakFilter({ filter, urls }: SubRequest): string {
  const { kinds = [], authors = [], ids = [], search } = filter;
  const parts = [
    kinds.length > 0 && `kinds: ${kinds.join(", ")}`,
    authors.length > 0 && `authors: ${authors.length}`,
    ids.length > 0 && `ids: ${ids.length}`,
    search && `search: "${search}"`,
    ...Object.entries(filter).map(
      ([name, values]) => name.startsWith("#") && Array.isArray(values) && `${name}: ${values.length}`,
    ),
    urls.length > 0 && `relays: ${urls.length}`,
  ];
  return parts.filter(Boolean).join(" | ") || "No filters";
}
