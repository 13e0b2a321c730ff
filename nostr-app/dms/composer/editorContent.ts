import { OPEN_CODE } from "../../compose/editor/serializeEditor.ts";
import { type EmojiInfo, nameEmoji } from "../../services/events/emojis.ts";
import { isObject, parseJson } from "../../services/settings/formats.ts";
import { tabStore } from "../../services/settings/tabStore.ts";

/** What the field holds: text, people who were chosen from the list, and custom emoji. */
export type EditorPiece =
  | { type: "text"; text: string }
  | { type: "mention"; npub: string; name: string }
  | { type: "emoji"; emoji: EmojiInfo };

const BLOCKS = new Set(["DIV", "P"]);

/**
 * For the field's `contentEditable`. Most browsers can keep everything but text out of it: what is dropped or made bold
 * there would look as if it were sent.
 */
export function findEditableMode(): "plaintext-only" | true {
  try {
    document.createElement("div").contentEditable = "plaintext-only";
    return "plaintext-only";
  } catch {
    return true;
  }
}

export function createMention(npub: string, name: string): HTMLElement {
  const span = document.createElement("span");
  span.contentEditable = "false";
  span.className = "dm-editor-mention";
  span.dataset.npub = npub;
  span.textContent = `@${name}`;
  return span;
}

export function createEmoji({ shortcode, url, setAddress }: EmojiInfo): HTMLElement {
  const image = document.createElement("img");
  image.className = "dm-editor-emoji";
  image.src = url;
  image.alt = `:${shortcode}:`;
  image.draggable = false;
  Object.assign(image.dataset, { shortcode, url, ...(setAddress && { setAddress }) });
  return image;
}

/** Walks the field in the order of reading. */
export function readEditor(root: Node): EditorPiece[] {
  const pieces: EditorPiece[] = [];
  const add = (text: string) => {
    const last = pieces.at(-1);
    if (last?.type === "text") last.text += text;
    else if (text) pieces.push({ type: "text", text });
  };
  const endsLine = () => {
    const last = pieces.at(-1);
    return last === undefined || (last.type === "text" && last.text.endsWith("\n"));
  };

  function visit(node: Node): void {
    if (node instanceof Text) add(node.data);
    if (!(node instanceof HTMLElement)) return;
    const { npub, shortcode, url, setAddress } = node.dataset;
    if (npub) {
      pieces.push({ type: "mention", npub, name: (node.textContent ?? "").replace(/^@/, "") });
    } else if (shortcode && url) {
      pieces.push({ type: "emoji", emoji: { shortcode, url, ...(setAddress && { setAddress }) } });
    } else if (node.tagName === "BR") add("\n");
    else {
      if (BLOCKS.has(node.tagName) && !endsLine()) add("\n");
      node.childNodes.forEach(visit);
    }
  }
  root.childNodes.forEach(visit);
  return pieces;
}

export function createNodes(pieces: readonly EditorPiece[]): Node[] {
  return pieces.map((piece) => {
    if (piece.type === "text") return document.createTextNode(piece.text);
    return piece.type === "mention" ? createMention(piece.npub, piece.name) : createEmoji(piece.emoji);
  });
}

/** As one reads it. */
export function getEditorText(pieces: readonly EditorPiece[]): string {
  return pieces.map(writePiece).join("");
}

function writePiece(piece: EditorPiece): string {
  if (piece.type === "text") return piece.text.replaceAll("\u00a0", " ");
  return piece.type === "emoji" ? `:${piece.emoji.shortcode}:` : `@${piece.name}`;
}

/** As it is sent, with its emoji by shortcode: exactly the people who were chosen are named by their codes. */
export function writeMessage(pieces: readonly EditorPiece[]) {
  const emojis = new Map<string, EmojiInfo>();
  let text = "";
  let endsInCode = false;
  for (const piece of pieces) {
    if (piece.type === "emoji") {
      text += `${OPEN_CODE.test(text) ? " " : ""}:${nameEmoji(emojis, piece.emoji)}:`;
    } else {
      const written = piece.type === "mention" ? `nostr:${piece.npub}` : writePiece(piece);
      // A letter right behind a code would belong to it.
      text += endsInCode && /^[a-z0-9]/i.test(written) ? ` ${written}` : written;
    }
    endsInCode = piece.type === "mention";
  }
  return { text: text.trim(), emojis };
}

function readPiece(value: unknown): EditorPiece[] {
  if (!isObject(value)) return [];
  const { type, text, npub, name, emoji } = value;
  if (type === "text" && typeof text === "string") return [{ type, text }];
  if (type === "mention" && typeof npub === "string" && typeof name === "string")
    return [{ type, npub, name }];
  if (type !== "emoji" || !isObject(emoji)) return [];
  const { shortcode, url, setAddress } = emoji;
  if (typeof shortcode !== "string" || typeof url !== "string") return [];
  return [{ type, emoji: { shortcode, url, ...(typeof setAddress === "string" && { setAddress }) } }];
}

const getDraftKey = (accountPubkey: string, peerPubkey: string) => `dm-draft:${accountPubkey}:${peerPubkey}`;

/** What was typed and not sent. */
export function loadDraft(accountPubkey: string, peerPubkey: string): EditorPiece[] {
  const value = parseJson(tabStore.read(getDraftKey(accountPubkey, peerPubkey)));
  return Array.isArray(value) ? value.flatMap(readPiece) : [];
}

export function saveDraft(accountPubkey: string, peerPubkey: string, pieces: readonly EditorPiece[]): void {
  const key = getDraftKey(accountPubkey, peerPubkey);
  if (getEditorText(pieces).trim()) tabStore.write(key, JSON.stringify(pieces));
  else tabStore.remove(key);
}
