import { config } from "../config.ts";

export const CLIENT_SITE_URL = config.clientSiteUrl;
export const ISSUE_TRACKER_URL = config.issueTrackerUrl;
export const SOURCE_CODE_URL = config.sourceCodeUrl;
export const SPONSOR_URL = config.sponsorUrl;
export const GROUP_CHAT_APP_URL = config.groupChatAppUrl;
export const RELAY_COLLECTIONS_URL = config.relayCollectionsUrl;
export const DULMERE_SERVICE_URL = config.dulmereServiceUrl;
export const MAKER_API_URL = config.makerApiUrl;
export const DUZERO_BASE_URL = config.duzeroBaseUrl;
export const DUZERO_CREATE_ACCOUNT_URL = `${config.duzeroBaseUrl}/create-account`;
export const DUZERO_GET_TOKEN_URL = `${config.duzeroBaseUrl}/nostr_onboarding_auth_token/get_token`;
export const DUZERO_POST_FOR_SECRETS_URL = `${config.duzeroBaseUrl}/nostr_onboarding_auth_token/post_for_secrets`;
/** A GET of this address with "/?url=" and the encoded address of a page gives what its preview shows. */
export const LINK_PREVIEW_PROXY_URL = config.linkPreviewProxyUrl;

export const DEFAULT_RELAY_URLS = config.defaultRelayUrls;
export const DEFAULT_SEARCH_RELAY_URLS = config.searchRelayUrls;
export const TRENDING_RELAY_URLS = config.trendingRelayUrls;
export const DEFAULT_NOSTRCONNECT_RELAYS = config.nostrConnectRelayUrls;
export const DEFAULT_DM_RELAYS = config.dmRelayUrls;

export const MAKER_BLOSSOM_SERVER_URL = config.makerBlossomServerUrl;
export const DEFAULT_BLOSSOM_SERVERS = config.blossomServerUrls;
export const NIP96_SERVICES = config.nip96ServiceUrls;
export const DEFAULT_NIP96_SERVICE = config.nip96ServiceUrls[2] ?? config.nip96ServiceUrls[0] ?? "";

export const DEFAULT_KEY_CUSTODY_OPERATORS = config.keyCustodyOperatorUrls;
export const DEFAULT_KEY_CUSTODY_CENTRAL_URL = config.keyCustodyCentralUrl;

export const MAKER_AUTHOR_PUBKEY = config.makerAuthorPubkey;
export const MAKER_DONATION_PUBKEY = config.makerDonationPubkey;
export const MAKER_PUBKEYS: readonly string[] = [MAKER_DONATION_PUBKEY, MAKER_AUTHOR_PUBKEY];

export const DEFAULT_FAVICON_URL_TEMPLATE = "https://{hostname}/favicon.ico";
export const DEFAULT_BLOSSOM_CACHE_SERVER_URL = "http://127.0.0.1:24242";

export const COMMUNITY_RELAY_SETS = config.communityRelaySets;
export const COMMUNITY_RELAYS = config.communityRelayUrls;
/** The community's relays stand where other builds show the user's. */
export const IS_COMMUNITY_MODE = COMMUNITY_RELAY_SETS.length > 0 || COMMUNITY_RELAYS.length > 0;
