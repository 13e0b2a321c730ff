import type { mastodon } from "masto";
import { isValidElement } from "preact";
import { proxy, unstable_enableOp, unstable_replaceInternalFunction } from "valtio";
import { store } from "../storage/store.ts";
import { isPlainObject } from "../util/isPlainObject.ts";
import { isRecord } from "../util/isRecord.ts";
import { createEntries, type Entries } from "./entries.ts";
import type {
  AccountListRequest,
  AccountRequest,
  ComposeRequest,
  EmbedRequest,
  MediaRequest,
  QrCodeRequest,
  QrScannerRequest,
} from "./sheetRequests.ts";

export interface PageLocation {
  pathname: string;
  search?: string;
}

/** A post as its server sent it, with marks of the client's own. */
export type StoredStatus = Readonly<mastodon.v1.Status> & {
  readonly _pinned?: boolean;
  readonly _deleted?: boolean;
};

/** A post that another one quotes, through its server or by a link; or one that the server withholds. */
export interface QuoteEntry {
  id?: string;
  instance?: string;
  /** The client's route to it. */
  url?: string;
  /** Whether the server itself knows the quote. */
  native?: boolean;
  state?: string;
  account?: mastodon.v1.Account;
  originalURL?: string;
  originalDomain?: string;
  canonicalURL?: string;
  canonicalDomain?: string;
}

/** Where a link in a post leads inside the client. */
export interface UnfurledLink extends QuoteEntry {
  id: string;
  instance: string;
  url: string;
  /** For links to the collections of an account, whose id it then has. */
  collections?: true;
}

export interface Shortcut {
  type: string;
  [field: string]: unknown;
}

export interface States {
  /** The version that the server offers by now. */
  appVersion: { commitHash?: string };
  /** The page that stays open behind a post. */
  prevLocation: PageLocation | null;
  currentLocation: string | null;

  /** Posts and what belongs to them, by `statusKey`. Read one with `useEntry`; posts are saved with `saveStatus`. */
  readonly statuses: Entries<StoredStatus>;
  readonly statusThreadNumber: Entries<number>;
  readonly statusQuotes: Entries<readonly (QuoteEntry | undefined)[]>;
  readonly statusFollowedTags: Entries<readonly string[]>;
  readonly statusReply: Entries<{ id: string; instance: string }>;
  /** Posts that the user has acted on: wherever one is shown, its stored copy tells what became of it. */
  readonly actedPosts: Entries<boolean>;
  readonly revealedQuotes: Entries<boolean>;
  /** By the id of the post alone. */
  readonly spoilers: Entries<boolean>;
  readonly spoilersMedia: Entries<boolean>;
  /** By the `href` attribute of the link. */
  readonly unfurledLinks: Entries<UnfurledLink>;
  readonly accounts: Entries<Readonly<mastodon.v1.Account>>;
  /** How the user stands to others, by their id on the user's own server; the newest that is known. */
  readonly relationships: Entries<Readonly<mastodon.v1.Relationship>>;

  notifications: object[];
  /** The newest notification that was shown, in whichever tab, and when it was asked for. Without an id there was none yet. */
  notificationsLast: { id: string; askedAtMs?: number } | null;
  notificationsShowNew: boolean;
  notificationsLastFetchTime: number | null;
  routeNotification: { id: string; accessToken?: string } | null;

  /** Each increase makes an open page load again. */
  reloadStatusPage: number;
  reloadGenericAccounts: { id: string | null; counter: number };
  reloadScheduledPosts: number;
  reloadDrafts: number;
  /** Grows with each change of the user's lists in this page. */
  listChanges: number;
  /** When the user has last changed a filter in this page; 0 when never. Lists from before were judged by others. */
  filtersChangedAt: number;

  composerState: { minimized?: boolean; publishing?: boolean; publishingError?: boolean };
  /** Of the open composer's text, as its server counts */
  composerCharacterCount?: number;
  shortcuts: (Shortcut | null)[];
  readonly settings: Settings;

  showCompose: boolean | ComposeRequest;
  showSettings: boolean;
  showAccount: false | AccountRequest;
  showAccounts: boolean;
  showDrafts: boolean;
  showMediaModal: false | MediaRequest;
  showShortcutsSettings: boolean;
  showKeyboardShortcutsHelp: boolean;
  showGenericAccounts: false | AccountListRequest;
  showMediaAlt: false | string | { alt: string; lang?: string | null; isPrivate?: boolean };
  showEmbedModal: false | EmbedRequest;
  showReportModal: false | { account: mastodon.v1.Account; post?: mastodon.v1.Status | null };
  showQrCodeModal: false | QrCodeRequest;
  showQrScannerModal: false | QrScannerRequest;
  showImportExportAccounts: boolean | { exportDisabled?: boolean };
  showSearchCommand: false | { query: string };
  showOpenLink?: false | { url: string; linkText?: string };
}

export interface Settings {
  autoRefresh: boolean;
  shortcutsViewMode: string | null;
  shortcutsColumnsMode: boolean;
  boostsCarousel: boolean;
  contentTranslation: boolean;
  contentTranslationTargetLanguage: string | null;
  contentTranslationHideLanguages: string[];
  contentTranslationAutoInline: boolean;
  shortcutSettingsCloudImportExport: boolean;
  mediaAltGenerator: boolean;
  composerGIFPicker: boolean;
  cloakMode: boolean;
  hideTrendingTimeline: boolean;
  hideLocalTimeline: boolean;
  hideFederatedTimeline: boolean;
  paginatedTimeline: boolean;
  autoHideBars: boolean;
}

export const DEFAULT_SETTINGS: Readonly<Settings> = {
  autoRefresh: false,
  shortcutsViewMode: null,
  shortcutsColumnsMode: false,
  boostsCarousel: true,
  contentTranslation: true,
  contentTranslationTargetLanguage: null,
  contentTranslationHideLanguages: [],
  contentTranslationAutoInline: false,
  shortcutSettingsCloudImportExport: false,
  mediaAltGenerator: false,
  composerGIFPicker: false,
  cloakMode: false,
  hideTrendingTimeline: false,
  hideLocalTimeline: false,
  hideFederatedTimeline: false,
  paginatedTimeline: false,
  autoHideBars: true,
};

/** Flags of the sheets that `hideAllModals` closes. */
const SHEETS = {
  showCompose: false,
  showSettings: false,
  showAccount: false,
  showAccounts: false,
  showDrafts: false,
  showMediaModal: false,
  showShortcutsSettings: false,
  showKeyboardShortcutsHelp: false,
  showGenericAccounts: false,
  showMediaAlt: false,
  showEmbedModal: false,
  showReportModal: false,
  showQrCodeModal: false,
  showQrScannerModal: false,
  showImportExportAccounts: false,
} as const;

// Subscribers learn which member has changed.
unstable_enableOp(true);
// Only what the client itself puts together becomes reactive. What came from a server stays the plain object that it
// is, and files, buffers and elements would no longer work.
unstable_replaceInternalFunction("canProxy", (canProxy) => (value) => {
  const isOurs = Array.isArray(value) || (isPlainObject(value) && !isValidElement(value));
  return isOurs && !Object.isFrozen(value) && canProxy(value);
});

/** The one reactive store. Screens read it with `useSnapshot(states)`, and its maps with `useEntry`. */
export const states = proxy<States>({
  appVersion: {},
  prevLocation: store.session.getJSON("prevLocation", isPageLocation),
  currentLocation: null,
  statuses: createEntries(),
  statusThreadNumber: createEntries(),
  statusQuotes: createEntries(),
  statusFollowedTags: createEntries(),
  statusReply: createEntries(),
  actedPosts: createEntries(),
  revealedQuotes: createEntries(),
  spoilers: createEntries(),
  spoilersMedia: createEntries(),
  unfurledLinks: createEntries(),
  accounts: createEntries(),
  relationships: createEntries(),
  notifications: [],
  notificationsLast: null,
  notificationsShowNew: false,
  notificationsLastFetchTime: null,
  routeNotification: null,
  reloadStatusPage: 0,
  reloadGenericAccounts: { id: null, counter: 0 },
  reloadScheduledPosts: 0,
  reloadDrafts: 0,
  listChanges: 0,
  filtersChangedAt: 0,
  composerState: {},
  shortcuts: [],
  settings: structuredClone(DEFAULT_SETTINGS),
  ...SHEETS,
  showSearchCommand: false,
});

declare global {
  /** What an open composer started from. */
  var __COMPOSE__: ComposeRequest | null | undefined;
  var __STATES__: States | undefined;
  /** The account that this window speaks for, as "id@server"; null without one. */
  var __ACCOUNT__: string | null | undefined;
  interface Window {
    __COMPOSE__?: ComposeRequest | null;
    __STATES__?: States;
    __ACCOUNT__?: string | null;
  }
  /** What another app has shared, for the next composer. */
  var __SHARED_DATA__: { initialText: string; files: File[] } | null | undefined;
}

/** Closes all sheets; a minimised composer stays, with its text. So does an edit, of which there is no draft. */
export function hideAllModals(): void {
  const { showCompose, ...others } = SHEETS;
  Object.assign(states, others);
  const request = states.showCompose === true ? globalThis.__COMPOSE__ : states.showCompose;
  if (request && request.editStatus) states.composerState.minimized = true;
  if (!states.composerState.minimized) closeComposer();
}

/** Closes the composer and forgets what it started from, so that the next one starts afresh. */
export function closeComposer(): void {
  states.showCompose = false;
  globalThis.__COMPOSE__ = null;
  globalThis.__SHARED_DATA__ = null;
}

function isPageLocation(value: unknown): value is PageLocation {
  return isRecord(value) && typeof value.pathname === "string";
}
