import { html, nothing, type TemplateResult } from "lit-html";
import { groupReactions, type ReactionGroup } from "../../core/dataHelpers.ts";
import { classnames } from "../../core/utils.ts";
import type { MessageView } from "../../core/wire.ts";
import { type ConvoProfile, getMemberName } from "./people.ts";

/** The most different emoji that one person may put on one message. */
export const EMOJI_REACTION_LIMIT = 5;
const SHOWN_GROUPS = 10;
const QUICK_REACTIONS = ["\u2764\uFE0F", "👍", "😆", "👀", "😢"];

type Reacted = Pick<MessageView, "reactions">;

function getUserDistinctReactionValues({ reactions = [] }: Reacted, did: string): Set<string> {
  return new Set(reactions.filter(({ sender }) => sender.did === did).map(({ value }) => value));
}
export const hasAlreadyReacted = (message: Reacted, did: string, emoji: string): boolean =>
  getUserDistinctReactionValues(message, did).has(emoji);
export const hasReachedReactionLimit = (message: Reacted, did: string): boolean =>
  getUserDistinctReactionValues(message, did).size >= EMOJI_REACTION_LIMIT;

function describeReactions(
  reactions: NonNullable<Reacted["reactions"]>,
  groups: readonly ReactionGroup[],
  currentUserDid: string,
  profiles: readonly ConvoProfile[],
): string {
  const [first] = reactions;
  if (first && reactions.length === 1) {
    const { did } = first.sender;
    const name = did === currentUserDid ? "You" : getMemberName(profiles, did, "Someone");
    return `${name} reacted ${first.value}`;
  }
  const people = new Set(reactions.map(({ sender }) => sender.did)).size;
  const values = groups.map(({ value }) => value).join(" ");
  return `${people === 1 ? "1 person" : `${people} people`} reacted – ${values}`;
}

/** The reactions below a message; in a group a press tells who they are from. */
export function reactionBubblesTemplate({
  message,
  currentUserDid,
  isGroup,
  profiles,
  onClick,
}: {
  message: Reacted;
  currentUserDid: string;
  isGroup: boolean;
  profiles: readonly ConvoProfile[];
  onClick: () => unknown;
}): TemplateResult | typeof nothing {
  const { reactions } = message;
  if (!reactions?.length) return nothing;
  const groups = groupReactions(reactions);
  const isCounted =
    reactions.length > 1 && (groups.length < reactions.length || groups.length > SHOWN_GROUPS);
  const isOwn = ({ senders }: ReactionGroup) => senders.some(({ did }) => did === currentUserDid);
  const description = describeReactions(reactions, groups, currentUserDid, profiles);
  const className = classnames("reaction-bubbles", { own: groups.some(isOwn) });
  const bubbles = html`${groups
    .slice(0, SHOWN_GROUPS)
    .map(
      (group) =>
        html`<span class=${classnames("reaction-bubble", { own: isOwn(group) })}>${group.value}</span>`,
    )}
  ${isCounted ? html`<span class="reaction-count">${reactions.length}</span>` : nothing}`;
  if (!isGroup) return html`<div class=${className} role="img" aria-label=${description}>${bubbles}</div>`;
  return html`<button
    type="button"
    class=${className}
    aria-label=${`${description}. Tap to view reactions`}
    @click=${(event: Event) => {
      event.stopPropagation();
      onClick();
    }}
  >
    ${bubbles}
  </button>`;
}

interface EmojiPicker extends HTMLElement {
  isOpen: boolean;
  open(anchor: HTMLElement): void;
  close(): void;
}

function toggleEmojiPicker({ currentTarget }: Event): void {
  if (!(currentTarget instanceof HTMLElement)) return;
  const picker = currentTarget.parentElement?.querySelector<EmojiPicker>("emoji-picker-dialog");
  if (picker?.isOpen) picker.close();
  else picker?.open(currentTarget);
}

/** Five quick reactions and the way to all others. The screen that shows it registers the emoji picker. */
export function reactionPaletteTemplate({
  message,
  currentUserDid,
  onSelect,
  onRemove,
}: {
  message: Reacted;
  currentUserDid: string;
  onSelect: (emoji: string) => unknown;
  onRemove: (emoji: string) => unknown;
}): TemplateResult {
  const isFull = hasReachedReactionLimit(message, currentUserDid);
  return html`<div class="reaction-palette" @click=${(event: Event) => event.stopPropagation()}>
    ${QUICK_REACTIONS.map((emoji) => {
      const isActive = hasAlreadyReacted(message, currentUserDid, emoji);
      return html`<button
        type="button"
        class=${classnames("reaction-palette-button", { active: isActive })}
        aria-pressed=${String(isActive)}
        aria-label=${isActive ? `Remove ${emoji} reaction` : `React with ${emoji}`}
        ?disabled=${isFull && !isActive}
        @click=${() => (isActive ? onRemove(emoji) : onSelect(emoji))}
      >
        ${emoji}
      </button>`;
    })}
    <button
      type="button"
      class="reaction-palette-button reaction-palette-more"
      aria-label="Open emoji picker"
      @click=${toggleEmojiPicker}
    >
      ...
    </button>
    <emoji-picker-dialog
      @select=${(event: CustomEvent<{ emoji: string }>) => onSelect(event.detail.emoji)}
    ></emoji-picker-dialog>
  </div>`;
}
