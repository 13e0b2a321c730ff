import type { mastodon } from "masto";
import type { ComponentType } from "preact";
import type {
  AccountListRequest,
  ComposeRequest,
  QrCodeRequest,
  QrScannerRequest,
  ShownAccount,
} from "../state/sheetRequests.ts";

interface Closable {
  onClose: () => void;
}

/** What a composer says when it closes: nothing, or the post that it has sent. */
export interface ComposeResult {
  newStatus?: mastodon.v1.Status | mastodon.v1.ScheduledStatus;
  instance?: string;
  type?: "post" | "reply" | "edit";
  scheduledAt?: Date | string;
  /** Some servers drop a poll without a word. */
  lacksPoll?: boolean;
}

export interface ComposeProps extends Omit<ComposeRequest, "uid"> {
  sharedData?: { initialText: string; files: File[] } | null;
  standalone?: boolean;
  hasOpener?: boolean;
  /** `fn` is what remains to be done before its window closes. */
  onClose: (result?: ComposeResult & { fn?: () => Promise<void> }) => void;
}

/** What the sheets that other parts of the client bring are drawn with. */
export interface SheetProps {
  Compose: ComposeProps;
  AccountSheet: Closable & { account: ShownAccount | string; instance?: string };
  OpenLinkSheet: Closable & { url: string; linkText?: string };
  DraftsSheet: Closable;
  MediaModal: {
    /** Gets where the viewer closed, so that the picture can go back to its place. */
    onClose: (closing?: { index: number; carousel: HTMLElement | null }) => void;
    lang?: string | null;
    mediaAttachments: mastodon.v1.MediaAttachment[];
    instance?: string;
    index?: number;
    statusID?: string;
  };
  GenericAccountsSheet: Closable &
    Pick<AccountListRequest, "instance" | "excludeRelationshipAttrs" | "postID" | "blankCopy">;
  MediaAltModal: Closable & { alt: string; lang?: string | null; isPrivate?: boolean };
  LinkEmbedModal: Closable & { html: string; url?: string; width?: number; height?: number };
  ReportModal: Closable & { account: mastodon.v1.Account; post?: mastodon.v1.Status | null };
  QrCodeModal: Closable & QrCodeRequest;
  QrScannerModal: Pick<QrScannerRequest, "checkValidity" | "actionableText"> & {
    onClose: (result?: { text?: string }) => void;
  };
  ImportExportAccountsSheet: Closable & { exportDisabled: boolean };
}

/** Each is fetched when it is first opened. */
type Sheets = { [Name in keyof SheetProps]: ComponentType<SheetProps[Name]> };

const sheets: Partial<Sheets> = {};

/** Called once, by the main module, before the first drawing. */
export function provideSheets(given: Partial<Sheets>): void {
  Object.assign(sheets, given);
}

export function getSheet<Name extends keyof SheetProps>(
  name: Name,
): ComponentType<SheetProps[Name]> | undefined {
  return sheets[name];
}
