import type { mastodon } from "masto";
import type { ComponentChildren } from "preact";

/** What the sheets are opened with. Each lies under the show flag of its sheet in `states`. */

/** What a composer starts from. */
export interface ComposeRequest {
  replyToStatus?: mastodon.v1.Status | null;
  /** Whom a reply mentions: everybody unless given. */
  replyMode?: "all" | "author-only" | "author-first";
  editStatus?: mastodon.v1.Status | null;
  /** The page had ended around this edit, perhaps after it was sent. */
  isResumed?: boolean;
  quoteStatus?: mastodon.v1.Status | null;
  draftStatus?: ComposeDraft | null;
  /** Names the window of its own. */
  uid?: string;
}

/** A request to post that may have reached the server, though no answer came. */
export interface OpenTry {
  params: Readonly<Record<string, unknown>>;
  /** Of the media, in their order */
  descriptions: readonly (string | null)[];
}

/** What stands in a composer, as it lies in the database and goes from window to window. */
export interface ComposeDraft {
  uid?: string;
  /** What a server knows the post by, so that it never makes two of it; the `uid` until that key is used up. */
  idempotencyKey?: string;
  openTries?: readonly OpenTry[];
  /** When the first of them went out, in milliseconds since the epoch */
  firstTryMs?: number;
  /** The user's newest post that this client knew of then */
  postBefore?: string;
  status?: string;
  spoilerText?: string;
  visibility?: string;
  language?: string;
  sensitive?: boolean;
  sensitiveMedia?: boolean;
  poll?: object | null;
  mediaAttachments?: readonly object[];
  scheduledAt?: string | Date | null;
  quoteApprovalPolicy?: string;
  contentType?: string;
  /** Of an edit: the versions of the post that it is told from */
  seen?: readonly ComposeDraft[];
}

export type ShownAccount = Partial<mastodon.v1.Account> & Pick<mastodon.v1.Account, "id" | "acct">;

export type AccountRequest = ShownAccount | string | { account: ShownAccount | string; instance?: string };

export interface MediaRequest {
  mediaAttachments: mastodon.v1.MediaAttachment[];
  mediaIndex?: number;
  instance?: string;
  statusID?: string;
}

export interface AccountListRequest {
  id?: string;
  heading?: ComponentChildren;
  accounts?: mastodon.v1.Account[];
  fetchAccounts?: (isFirst?: boolean) => Promise<{ value?: mastodon.v1.Account[]; done?: boolean }>;
  instance?: string;
  excludeRelationshipAttrs?: string[];
  postID?: string;
  blankCopy?: ComponentChildren;
  showReactions?: boolean;
  /** The account that it is about is on another server, which may know more people. */
  isAboutRemote?: boolean;
}

export interface EmbedRequest {
  html: string;
  url?: string;
  width?: number;
  height?: number;
}

export interface QrCodeRequest {
  text: string;
  arena?: string;
  backgroundMask?: string;
  caption?: string;
  onScannerClick?: () => void;
}

export interface QrScannerRequest {
  checkValidity?: (text: string) => boolean;
  actionableText?: ComponentChildren;
  onClose?: (result?: { text?: string }) => void;
}
