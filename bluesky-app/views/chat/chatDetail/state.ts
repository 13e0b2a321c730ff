import { ReactiveStore, Signal } from "../../../core/signals.ts";
import { askBeforeLeaving, keepUnsent, readUnsent } from "../../../core/utils.ts";
import type { MessageView } from "../../../core/wire.ts";
import type { resolveRecordFromLink } from "../../../dataLayer/posting/embedHelpers.ts";

export type StagedRecord = Awaited<ReturnType<typeof resolveRecordFromLink>>;

/** A link that the next message carries as a card. */
export interface StagedRecordEmbed {
  url: string;
  record: StagedRecord | null;
  status: "loading" | "ready" | "error";
}

/** A message that got no answer, or not yet: it may have arrived all the same. */
export interface Unanswered {
  /** All that makes it this message and no other. */
  content: string;
  text: string;
  /** What stood in the field. */
  typed: string;
  replyId: string | undefined;
  embedUrl: string | undefined;
  /** When the newest message that was there before had been sent. */
  newestKnownMs: number;
}

/** What belongs to the text in the message field, as a later page finds it. */
export interface KeptStaging {
  reply: MessageView | null;
  embedUrl: string | undefined;
  rejectedLinks: readonly string[];
  unanswered: Unanswered | null;
}

class UnsentTexts extends Map<string, string> {
  override get(convoId: string): string | undefined {
    return super.get(convoId) ?? readUnsent<string>(`message/${convoId}`) ?? undefined;
  }
  override set(convoId: string, text: string): this {
    keepUnsent(`message/${convoId}`, text || null);
    return super.set(convoId, text);
  }
  /** For a text on its way: only a page that takes the place of this one still finds it. */
  hide(convoId: string): void {
    super.set(convoId, "");
  }
  override delete(convoId: string): boolean {
    keepUnsent(`message/${convoId}`, null);
    keepUnsent(`staged/${convoId}`, null);
    return super.delete(convoId);
  }
}

/**
 * What stands in the message fields, by conversation: a page that was left long ago is drawn anew, and phones end the
 * whole client in the background.
 */
export const unsentTexts = new UnsentTexts();
// They go with the tab, also when their conversation's page has gone before.
askBeforeLeaving(() => [...unsentTexts.values()].some((text) => text.trim() !== ""));

export class ChatDetailState extends ReactiveStore {
  /** Older messages load only after the list has stood at its end. */
  $loadingEnabled = new Signal.State(false);
  /** Raised to draw more of a long page. */
  $drawnParts = new Signal.State(0);
  $isSendingMessage = new Signal.State(false);
  $isMuteSaving = new Signal.State(false);
  /** Its buttons are shown, on a touch screen or because its menu is open. */
  $activeMessageId = new Signal.State<string | null>(null);
  $paletteMessageId = new Signal.State<string | null>(null);
  $reactionsDialogMessageId = new Signal.State<string | null>(null);
  $stagedReply = new Signal.State<MessageView | null>(null);
  $stagedRecordEmbed = new Signal.State<StagedRecordEmbed | null>(null);
}
