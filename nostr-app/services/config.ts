/**
 * Every address, host name and identity that a deployment of this client may change, and nothing else.
 * The practice build puts another network's values in place of this module, so it must import nothing.
 */
export interface DeploymentConfig {
  /** Names under "localhost" count as public and secure, and are asked over http and ws. Only for the practice build. */
  isPractice: boolean;

  /** Origin of this client's public web site, named in shared links. */
  clientSiteUrl: string;
  /** Where people report what went wrong. */
  issueTrackerUrl: string;
  /** Where this client's source lies. */
  sourceCodeUrl: string;
  /** Web page of the sponsor whom the settings name. */
  sponsorUrl: string;
  /** Origin of the web app that opens group chats. */
  groupChatAppUrl: string;
  /** The file of curated relay collections. */
  relayCollectionsUrl: string;
  /** Base of the service that finds people and tells how much they are trusted. */
  dulmereServiceUrl: string;
  /** Base of the service that keeps vaults for sats. */
  duzeroBaseUrl: string;
  /** Base of the makers' API: translation account, translations and top-ups. */
  makerApiUrl: string;
  /** Base of the service that reads title, text and picture of web pages. */
  linkPreviewProxyUrl: string;
  /** Web page of the latest desktop builds. */
  desktopReleasesUrl: string;
  /** Origins of the frames in which films and posts of two other services show. */
  youtubeEmbedOrigin: string;
  xEmbedOrigin: string;

  /** Relay addresses, here and below, in the form that `normalizeUrl` gives. */
  defaultRelayUrls: readonly string[];
  searchRelayUrls: readonly string[];
  trendingRelayUrls: readonly string[];
  nostrConnectRelayUrls: readonly string[];
  dmRelayUrls: readonly string[];
  /** Relays recommended to speakers of a language, by the beginning of its tag. */
  languageRelayUrls: Readonly<Record<string, readonly string[]>>;

  makerBlossomServerUrl: string;
  blossomServerUrls: readonly string[];
  nip96ServiceUrls: readonly string[];

  keyCustodyOperatorUrls: readonly string[];
  keyCustodyCentralUrl: string;

  /** Public keys of the client's author and of the account that takes donations, in lower-case hex. */
  makerAuthorPubkey: string;
  makerDonationPubkey: string;

  /** What a relay that ranks its notes by an algorithm names as its software. */
  algoRelaySoftwareUrl: string;
  gifServiceUrl: string;
  /** Without a key the client offers no GIFs. */
  gifServiceKey: string;

  /** A build for one community shows its relays in place of the user's. */
  communityRelaySets: readonly { id: string; name: string; relayUrls: string[] }[];
  communityRelayUrls: readonly string[];
}

export const config: DeploymentConfig = {
  isPractice: false,

  clientSiteUrl: "https://corvane.example",
  issueTrackerUrl: "https://corvane.example/issues",
  sourceCodeUrl: "https://corvane.example/source",
  sponsorUrl: "https://windrose.example",
  groupChatAppUrl: "https://groups.corvane.example",
  relayCollectionsUrl: "https://relays.corvane.example/collections.json",
  dulmereServiceUrl: "https://dulmere.example",
  duzeroBaseUrl: "https://duzero.example",
  makerApiUrl: "https://api.corvane.example",
  linkPreviewProxyUrl: "https://preview.corvane.example",
  desktopReleasesUrl: "https://corvane.example/releases/latest",
  youtubeEmbedOrigin: "https://www.youtube.com",
  xEmbedOrigin: "https://platform.twitter.com",

  defaultRelayUrls: [
    "wss://nos.lol/",
    "wss://relay.damus.io/",
    "wss://relay.primal.net/",
    "wss://offchain.pub/",
  ],
  searchRelayUrls: ["wss://relay.nostr.band/", "wss://search.nos.today/", "wss://relay.noswhere.com/"],
  trendingRelayUrls: ["wss://trending.corvane.example/"],
  nostrConnectRelayUrls: ["wss://relay.nsec.app/", "wss://nos.lol/", "wss://relay.primal.net/"],
  dmRelayUrls: [
    "wss://nos.lol/",
    "wss://relay.damus.io/",
    "wss://relay.primal.net/",
    "wss://auth.nostr1.com/",
  ],
  languageRelayUrls: {
    zh: [
      "wss://relay.nostr.com.cn/",
      "wss://nostr-cn.corvane.example/",
      "wss://lang.relays.land/zh",
      "wss://nostr.mom/",
    ],
    ja: ["wss://yabu.me/", "wss://lang.relays.land/ja"],
    es: ["wss://lang.relays.land/es"],
    it: ["wss://lang.relays.land/it"],
    pt: ["wss://lang.relays.land/pt"],
  },

  makerBlossomServerUrl: "https://media.corvane.example/",
  blossomServerUrls: [
    "https://media.corvane.example/",
    "https://blossom.band/",
    "https://blossom.primal.net/",
    "https://nostr.download/",
  ],
  nip96ServiceUrls: [
    "https://nostrcheck.me",
    "https://files.sovbit.host",
    "https://nostr.build",
    "https://nostpic.com",
    "https://nostrmedia.com",
    "https://mockingyou.com",
  ],

  keyCustodyOperatorUrls: [
    "https://operator-1.zirarazuruv.example",
    "https://operator-2.zirarazuruv.example",
    "https://operator-3.zirarazuruv.example",
    "https://operator-4.zirarazuruv.example",
    "https://operator-5.zirarazuruv.example",
  ],
  keyCustodyCentralUrl: "https://central.zirarazuruv.example",

  // Nobody holds the secrets of these two: put your own accounts here.
  makerAuthorPubkey: "0cfb4e4b06643863692377bf1c5b673562b482fb50d37fcfa1bc41907b62f5e7",
  makerDonationPubkey: "c550117b015c9d98845def9746492fbeac9588a8485a82735bcfc0a47aef8d33",

  algoRelaySoftwareUrl: "https://github.com/bitvora/algo-relay",
  gifServiceUrl: "https://api.klipy.com/api/v1",
  gifServiceKey: "",

  communityRelaySets: [],
  communityRelayUrls: [],
};
