/*
 * Gives the program its fixed values under one set of names. Limits and page sizes are written
 * here, while service ids and addresses are taken or put together from the settings. This happens
 * once, when the module is loaded, so the settings have to be complete by then. The web app's and
 * the public site's addresses are parsed at that point too, and one that isn't a valid URL makes
 * the import fail.
 */
import { settings } from "../settings.ts";

export const NOTIFICATIONS_PAGE_SIZE = 40;
export const FEED_PAGE_SIZE = 40;
export const HASHTAG_FEED_PAGE_SIZE = 40;
export const BOOKMARKS_PAGE_SIZE = 40;
export const AUTHOR_FEED_PAGE_SIZE = 40;
export const CHAT_MESSAGES_PAGE_SIZE = 100;

/** Of one post. */
export const MAX_IMAGES = 4;

/** The one feed that a reader without an account sees. */
export const LOGGED_OUT_FEED_URI = `at://${settings.networkAccountDid}/app.bsky.feed.generator/whats-hot`;
export const FOLLOWING_FEED_URI = "following";

/**
 * The part after the # picks one service of the account that the DID names: did:example:a becomes
 * did:example:a#bsky_appview. The two DIDs below these are used without such a part.
 */
export const BSKY_APPVIEW_SERVICE_DID = `${settings.appViewDid}#bsky_appview`;
export const BSKY_CHAT_SERVICE_DID = `${settings.chatDid}#bsky_chat`;
export const VIDEO_SERVICE_DID = settings.videoServiceDid;
export const BSKY_LABELER_DID = settings.labelerDid;

/**
 * This name and the next two share one setting, so changing it moves all three.
 */
export const PUBLIC_SERVICE_ENDPOINT_URL = settings.publicAppViewUrl;
export const HANDLE_RESOLVER_SERVICE_URL = settings.publicAppViewUrl;
export const TYPEAHEAD_SERVICE_URL = settings.publicAppViewUrl;
export const LINK_CARD_SERVICE_URL = settings.linkCardUrl;
export const OG_CARD_SERVICE_URL = settings.ogCardUrl;
export const CDN_URL = settings.cdnUrl;
export const NETWORK_CDN_URL = settings.networkCdnUrl;
export const CONSTELLATION_URL = settings.constellationUrl;
export const SLINGSHOT_URL = settings.slingshotUrl;
export const GIF_SERVICE_URL = settings.gifServiceUrl;
export const GIF_CLIENT_KEY = settings.gifClientKey;
export const TENOR_GIF_PROXY_URL = settings.tenorGifProxyUrl;
export const KLIPY_GIF_PROXY_HOSTNAME = settings.klipyGifProxyHostName;
export const TENOR_GIF_HOSTNAME = settings.tenorMediaHostName;
export const KLIPY_GIF_HOSTNAME = settings.klipyMediaHostName;
export const YOUTUBE_EMBED_BASE_URL = settings.youtubeEmbedUrl;
export const YOUTUBE_SHORT_LINK_HOST = settings.youtubeShortLinkHostName;
export const YOUTUBE_SITE_HOSTS: readonly string[] = ["", "www.", "m.", "music."].map(
  (prefix) => `${prefix}${settings.youtubeHostName}`,
);
export const TRANSLATOR_URL = settings.translatorUrl;
export const PLC_DIRECTORY_URL = settings.plcDirectoryUrl;
export const VIDEO_SERVICE_URL = settings.videoServiceUrl;
export const PLUGIN_REGISTRY_URL = settings.pluginRegistryUrl;
export const PLUGIN_RAW_FILE_URL = settings.pluginRawFileUrl;

export const WEB_APP_URL = settings.webAppUrl;
export const PUBLIC_SITE_URL = settings.publicSiteUrl;
export const SOURCE_REPOSITORY_URL = settings.sourceRepositoryUrl;
export const LOCAL_DEVELOPMENT_URL = settings.localDevelopmentUrl;
export const HOST_APP_HOST_NAME = settings.hostAppHostName;
export const DEFAULT_HANDLE_DOMAIN = settings.defaultHandleDomain;
export const NETWORK_ACCOUNT_HANDLE = settings.networkAccountHandle;

/** Links to these hosts open inside the client when it knows their path. */
export const IN_APP_LINK_DOMAINS: readonly string[] = [
  new URL(settings.webAppUrl).hostname,
  new URL(settings.publicSiteUrl).hostname,
  settings.developmentSiteHostName,
  "localhost",
];

/**
 * Both service ids carry their # part already; nothing needs to be added to them.
 */
export interface AppViewPreset {
  id: string;
  displayName: string;
  appViewServiceDid: string;
  chatServiceDid: string;
}

/**
 * With satisfies the entries are checked against the preset type, yet the object keeps its exact
 * keys, so a mistyped key is a compile error. Both entries use the same chat service and differ in
 * the app view.
 */
export const AppViewConfig = {
  BLUESKY: {
    id: "bluesky",
    displayName: "Bluesky",
    appViewServiceDid: BSKY_APPVIEW_SERVICE_DID,
    chatServiceDid: BSKY_CHAT_SERVICE_DID,
  },
  BLACKSKY: {
    id: "blacksky",
    displayName: "Blacksky",
    appViewServiceDid: `${settings.alternativeAppViewDid}#bsky_appview`,
    chatServiceDid: BSKY_CHAT_SERVICE_DID,
  },
} satisfies Record<string, AppViewPreset>;

/** In the order in which the choices are offered. */
export const DEFAULT_APP_VIEW_CONFIGS: readonly AppViewPreset[] = [
  AppViewConfig.BLUESKY,
  AppViewConfig.BLACKSKY,
];

/**
 * A null serviceDid stands for no service at all, as in the "None" entry below.
 */
export interface NotificationServicePreset {
  id: string;
  displayName: string;
  serviceDid: string | null;
}

export const NONE_NOTIFICATION_SERVICE_ID = "none";
/**
 * Has no entry in the list below, so looking this id up there finds nothing; code that meets it
 * has to get the service's DID from elsewhere.
 */
export const CUSTOM_NOTIFICATION_SERVICE_ID = "custom";
export const NOTIFICATION_SERVICE_PRESETS: readonly NotificationServicePreset[] = [
  { id: NONE_NOTIFICATION_SERVICE_ID, displayName: "None", serviceDid: null },
  settings.pushService,
];
