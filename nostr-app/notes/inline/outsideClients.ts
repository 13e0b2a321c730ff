import { decode } from "nostr-tools/nip19";

interface OutsideClient {
  label: string;
  /** The code of an event follows it. */
  address: string;
}

export const OUTSIDE_CLIENTS = {
  yakihonne: { label: "YakiHonne", address: "https://yakihonne.com/" },
  coracle: { label: "Coracle", address: "https://coracle.social/" },
  habla: { label: "Habla", address: "https://habla.news/a/" },
  lumilumi: { label: "Lumilumi", address: "https://lumilumi.app/" },
  pareto: { label: "Pareto", address: "https://pareto.space/a/" },
  zapStream: { label: "zap.stream", address: "https://zap.stream/" },
  shosho: { label: "Shosho", address: "https://shosho.live/live/" },
  nostrudel: { label: "Nostrudel", address: "https://nostrudel.ninja/l/" },
  snort: { label: "Snort", address: "https://snort.social/" },
  njump: { label: "Njump", address: "https://njump.me/" },
} satisfies Record<string, OutsideClient>;

type ClientKey = keyof typeof OUTSIDE_CLIENTS;

const ARTICLES: ClientKey[] = ["yakihonne", "coracle", "habla", "lumilumi", "pareto", "njump"];
const CALENDARS: ClientKey[] = ["coracle", "njump"];
const CLIENTS_BY_KIND: Record<number, ClientKey[]> = {
  30023: ARTICLES,
  30024: ARTICLES,
  30311: ["zapStream", "shosho", "nostrudel", "njump"],
  31922: CALENDARS,
  31923: CALENDARS,
  34550: ["coracle", "snort", "njump"],
};

/** Clients that show events of this kind well, then one that shows them all. */
export const getOutsideClients = (kind?: number): OutsideClient[] =>
  (CLIENTS_BY_KIND[kind ?? -1] ?? ["njump"]).map((key) => OUTSIDE_CLIENTS[key]);

export interface AddressCode {
  kind: number;
  identifier: string;
  relays?: string[];
}

/** What the code of an addressable event says; nothing for codes of other things. */
export function readAddressCode(code: string): AddressCode | undefined {
  try {
    const { type, data } = decode(code);
    return type === "naddr" ? data : undefined;
  } catch (error) {
    console.error("Failed to decode NIP-19 pointer:", error);
    return undefined;
  }
}
