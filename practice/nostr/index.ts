import { join } from "node:path";
import type { Event } from "nostr-tools/core";
import { neventEncode } from "nostr-tools/nip19";
import type { DeploymentConfig } from "../../nostr-app/services/config.ts";
import type { PracticeNetwork, PracticeOptions } from "../network.ts";
import { installGate } from "../shared/gate.ts";
import { createAccount, type PracticeAccount } from "./accounts.ts";
import { Addresses, DOWN_RELAY_NAME } from "./addresses.ts";
import { RANKING_SOFTWARE_URL, RELAYS } from "./relays/network.ts";
import { startRelays } from "./relays/relayServer.ts";
import { people } from "./seed/people.ts";
import { createSeed } from "./seed.ts";
import { startOtherDevice } from "./services/otherDevice.ts";
import { EMAILS, OPERATORS, PracticeServices } from "./services.ts";
import { createKey, getPublicKey } from "./signing.ts";
import { FILE_HOSTS } from "./sites/fileHosts.ts";
import { GIF_KEY } from "./sites/gifs.ts";
import { MEDIA_SERVERS } from "./sites/mediaServers.ts";

export type { PracticeAccount } from "./accounts.ts";

const DEFAULT_FOLDER = join(import.meta.dirname, "..", "..", ".practice", "nostr");

export interface NostrNetwork extends PracticeNetwork {
  settings: DeploymentConfig;
  accounts: PracticeAccount[];
  urls: {
    /** Every relay by its character. */
    relays: Record<string, string>;
    /** Takes tests' rules for requests over HTTP, and the pages of the services lie under it. */
    services: string;
    /** Codes of the events that have a name in the seed. */
    events: Record<string, string>;
  };
}

function createSettings(addresses: Addresses): DeploymentConfig {
  const relays = (...names: string[]) => names.map((name) => addresses.getRelayUrl(name));
  const origins = (names: string[]) => names.map((name) => addresses.getOrigin(name));
  const {
    ordinary,
    second,
    third,
    slow,
    searching,
    trending,
    workshop,
    authenticated,
    japanese,
    portuguese,
  } = RELAYS;
  const blossomServerUrls = origins(Object.keys(MEDIA_SERVERS)).map((origin) => `${origin}/`);
  return {
    isPractice: true,
    clientSiteUrl: addresses.getOrigin("corvane"),
    groupChatAppUrl: addresses.getOrigin("groups"),
    relayCollectionsUrl: `${addresses.getOrigin("corvane")}/collections.json`,
    dulmereServiceUrl: addresses.getOrigin("people"),
    duzeroBaseUrl: addresses.getOrigin("vault"),
    makerApiUrl: addresses.getOrigin("api"),
    linkPreviewProxyUrl: addresses.getOrigin("previews"),
    issueTrackerUrl: `${addresses.getOrigin("corvane")}/issues`,
    sourceCodeUrl: `${addresses.getOrigin("corvane")}/source`,
    sponsorUrl: addresses.getOrigin("windrose"),
    desktopReleasesUrl: `${addresses.getOrigin("corvane")}/releases/latest`,
    youtubeEmbedOrigin: addresses.getOrigin("embeds"),
    xEmbedOrigin: addresses.getOrigin("embeds"),
    defaultRelayUrls: relays(ordinary.name, second.name, third.name, slow.name),
    searchRelayUrls: relays(searching.name, second.name, DOWN_RELAY_NAME),
    trendingRelayUrls: relays(trending.name),
    nostrConnectRelayUrls: relays(workshop.name, ordinary.name, DOWN_RELAY_NAME),
    dmRelayUrls: relays(authenticated.name, ordinary.name, second.name, third.name),
    languageRelayUrls: { ja: relays(japanese.name), pt: relays(portuguese.name) },
    makerBlossomServerUrl: blossomServerUrls[0] ?? "",
    blossomServerUrls,
    nip96ServiceUrls: origins(FILE_HOSTS),
    keyCustodyOperatorUrls: origins(OPERATORS),
    keyCustodyCentralUrl: addresses.getOrigin("central"),
    makerAuthorPubkey: getPublicKey(createKey("corvane")),
    makerDonationPubkey: getPublicKey(createKey("kettlefund")),
    algoRelaySoftwareUrl: RANKING_SOFTWARE_URL,
    gifServiceUrl: `${addresses.getOrigin("gifs")}/api/v1`,
    gifServiceKey: GIF_KEY,
    communityRelaySets: [],
    communityRelayUrls: [],
  };
}

/** Starts the practice network for the Nostr client, the same one each time; only drawings stay in the folder. */
export async function startPractice(options: PracticeOptions): Promise<NostrNetwork> {
  let services: PracticeServices | undefined;
  const relays = await startRelays(Object.values(RELAYS), options.portBase, (call) => services?.answer(call));
  const addresses = new Addresses(relays.port);
  services = new PracticeServices(addresses, relays.getRelay);
  const { wallet, media } = services;
  const seed = await createSeed(addresses, options.folder ?? DEFAULT_FOLDER);
  for (const [name, events] of seed.eventsByRelay) relays.getRelay(name).seed(events);
  for (const { servers, ...file } of seed.files) for (const server of servers) media.add(server, file);
  startOtherDevice("juno", [
    relays.getRelay(RELAYS.ordinary.name),
    relays.getRelay(RELAYS.authenticated.name),
  ]);
  installGate(relays.server);

  const emails: Record<string, string> = EMAILS;
  const describe = ({ id, kind, pubkey }: Event) => neventEncode({ id, kind, author: pubkey });
  const relayUrls = Object.entries(RELAYS).map(([character, { name }]) => [
    character,
    addresses.getRelayUrl(name),
  ]);
  return {
    settings: createSettings(addresses),
    accounts: people.map((person) => {
      const { name, zaps } = person;
      const bunkerUrl = services.getBunkerUrl(name, addresses);
      return createAccount(person, {
        ...(bunkerUrl ? { bunkerUrl } : {}),
        ...(zaps ? { walletUrl: wallet.connect(name, `${name}@${addresses.getDomain("purse")}`) } : {}),
        ...(emails[name] ? { email: emails[name] } : {}),
      });
    }),
    urls: {
      relays: { ...Object.fromEntries(relayUrls), down: addresses.getRelayUrl(DOWN_RELAY_NAME) },
      services: `http://localhost:${relays.port}`,
      events: Object.fromEntries([...seed.named].map(([name, event]) => [name, describe(event)])),
    },
    stop: () => relays.stop(),
  };
}
