/**
 * Every address, host name and service identity that a deployment of this client may change, and nothing
 * else. Addresses are origins without a trailing "/", unless their name says otherwise. The build can put
 * another network's settings in place of this module, so it must import nothing.
 */
export interface ServiceSettings {
  /** The network's official web application. */
  webAppUrl: string;
  /** This client's own public site, named in permalinks and link previews. */
  publicSiteUrl: string;
  developmentSiteHostName: string;
  /** Where a sign-in that began on a developer's machine returns to. */
  localDevelopmentUrl: string;
  /** The host name under which the host app serves the client to its own web view. */
  hostAppHostName: string;
  /** The public keys of a deployment whose host proves to data servers that it is the client; null without one. */
  oauthKeysUrl: string | null;
  sourceRepositoryUrl: string;
  pluginRegistryUrl: string;
  /** The host that serves the files of plugin repositories as they stand. */
  pluginRawFileUrl: string;
  /** Web sites of the two services that hold plugin repositories; links lead to the first of each. */
  githubHostNames: readonly string[];
  tangledHostNames: readonly string[];

  /** The domain under which the network hands out handles. */
  defaultHandleDomain: string;
  networkAccountDid: string;
  networkAccountHandle: string;
  labelerDid: string;
  appViewDid: string;
  alternativeAppViewDid: string;
  chatDid: string;
  videoServiceDid: string;
  pushService: { id: string; displayName: string; serviceDid: string };

  publicAppViewUrl: string;
  plcDirectoryUrl: string;
  linkCardUrl: string;
  ogCardUrl: string;
  /** Where images are loaded from; addresses on `networkCdnUrl` are moved there. */
  cdnUrl: string;
  networkCdnUrl: string;
  constellationUrl: string;
  slingshotUrl: string;
  videoServiceUrl: string;

  gifServiceUrl: string;
  gifClientKey: string;
  tenorGifProxyUrl: string;
  klipyGifProxyHostName: string;
  tenorMediaHostName: string;
  klipyMediaHostName: string;
  youtubeEmbedUrl: string;
  /** A translator on the web, for devices without one of their own. */
  translatorUrl: string;
  /** Links to videos stand on this host, and under it on its web, mobile and music sites. */
  youtubeHostName: string;
  youtubeShortLinkHostName: string;
}

export const settings: ServiceSettings = {
  webAppUrl: "https://bsky.app",
  publicSiteUrl: "https://tavrel.example",
  developmentSiteHostName: "dev.tavrel.example",
  localDevelopmentUrl: "http://localhost:8080",
  hostAppHostName: "bluesky.orvanta.internal",
  oauthKeysUrl: null,
  sourceRepositoryUrl: "https://github.com/tavrel-example/tavrel",
  pluginRegistryUrl: "https://raw.githubusercontent.com/tavrel-example/releases/main/community-plugins.json",
  pluginRawFileUrl: "https://raw.githubusercontent.com",
  githubHostNames: ["github.com", "www.github.com"],
  tangledHostNames: ["tangled.org", "www.tangled.org", "tangled.sh"],

  defaultHandleDomain: "bsky.social",
  networkAccountDid: "did:plc:z72i7hdynmk6r22z27h6tvur",
  networkAccountHandle: "bsky.app",
  labelerDid: "did:plc:ar7c4by46qjdydhdevvrndac",
  appViewDid: "did:web:api.bsky.app",
  alternativeAppViewDid: "did:web:api.blacksky.community",
  chatDid: "did:web:api.bsky.chat",
  videoServiceDid: "did:web:video.bsky.app",
  pushService: { id: "tavrel", displayName: "Tavrel push", serviceDid: "did:web:push.tavrel.example" },

  publicAppViewUrl: "https://public.api.bsky.app",
  plcDirectoryUrl: "https://plc.directory",
  linkCardUrl: "https://cardyb.bsky.app",
  ogCardUrl: "https://ogcard.cdn.bsky.app",
  cdnUrl: "https://cdn.bsky.app",
  networkCdnUrl: "https://cdn.bsky.app",
  constellationUrl: "https://constellation.microcosm.blue",
  slingshotUrl: "https://slingshot.microcosm.blue",
  videoServiceUrl: "https://video.bsky.app",

  gifServiceUrl: "https://gifs.bsky.app",
  gifClientKey: "tavrel-web",
  tenorGifProxyUrl: "https://t.gifs.bsky.app",
  klipyGifProxyHostName: "k.gifs.bsky.app",
  tenorMediaHostName: "media.tenor.com",
  klipyMediaHostName: "static.klipy.com",
  youtubeEmbedUrl: "https://www.youtube-nocookie.com/embed",
  translatorUrl: "https://translate.google.com/",
  youtubeHostName: "youtube.com",
  youtubeShortLinkHostName: "youtu.be",
};
