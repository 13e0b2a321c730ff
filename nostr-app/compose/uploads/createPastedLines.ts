import { Fragment, type Node, type Schema, Slice } from "@tiptap/pm/model";
import { formatNpub } from "../../services/events/userIds.ts";
import { emojiService } from "../../services/singletons.ts";

/** What copying writes for a custom emoji and for a person's name. */
const CODES = /(:[0-9a-f]{64}:|nostr:npub1[a-z0-9]{58}(?![a-z0-9]))/;

/** Nobody could read such a code in the middle of a text. */
function readCode({ nodes }: Schema, code: string): Node | undefined {
  const id = code.replace(/^nostr:|:/g, "");
  if (id.startsWith("npub1")) return nodes.mention?.create({ id, label: formatNpub(id) });
  return emojiService.getEmojiById(id) && nodes.emoji?.create({ name: id });
}

function createLine(schema: Schema, line: string): Node[] {
  return line
    .split(CODES)
    .filter((piece) => piece !== "")
    .map((piece) => (CODES.test(piece) && readCode(schema, piece)) || schema.text(piece));
}

/** Pasted text without any formatting; names and emoji that were copied from an editor are themselves again. */
export function createPastedLines(schema: Schema, text: string): Slice {
  const pieces = text.split(/\r\n|[\r\n]/).flatMap((line, index): Node[] => {
    const hardBreak = index > 0 ? schema.nodes.hardBreak?.create() : undefined;
    return [...(hardBreak ? [hardBreak] : []), ...createLine(schema, line)];
  });
  return new Slice(Fragment.from(pieces), 0, 0);
}
