/*
 * Turns what plugin callbacks return into plain data that can be sent to the client. Slots and
 * text transforms are called in batches: the `answer…Batch` functions wrap a callback in a handler
 * that takes a list and gives one value or error for each item. Elements are serialized on the way
 * out. A drawing of a wrong type is an error, while a transform's odd answer is passed along.
 */
import type { RichTextToken } from "../core/richText/richTextHelpers.ts";
import {
  type BatchAnswer,
  getErrorMessage,
  type TransformRequest,
  type VirtualNode,
} from "../plugins/protocol.ts";
import type { SlotContext } from "../ui/drawing/collaborators.ts";
import { describeValue } from "./runtime.ts";
import { VirtualEl } from "./virtualEl.ts";

export type Drawing = VirtualEl | null | undefined;
export type SlotCallback = (context: SlotContext) => Drawing | Promise<Drawing>;
/** A token whose element has not been turned into a tree yet. */
export type PluginToken = RichTextToken | { type: "inline" | "block"; node: VirtualEl };
export type TransformCallback = (
  tokens: readonly RichTextToken[],
  context: TransformRequest["context"],
) => readonly PluginToken[] | Promise<readonly PluginToken[]>;

/** `place` names what the drawing is for. */
export function serializeDrawing(drawing: unknown, place: string): VirtualNode | null {
  if (drawing === null || drawing === undefined) return null;
  // Checked by class, so a plain object or a `VirtualText` is refused even if it looks like an
  // element.
  if (drawing instanceof VirtualEl) return drawing._serialize();
  throw new Error(`${place} must return a VirtualEl or null, got ${describeValue(drawing)}`);
}

/** One that fails costs the others nothing. */
async function answerEach<Item, Value>(
  items: readonly Item[],
  answer: (item: Item) => Promise<Value>,
): Promise<BatchAnswer<Value>[]> {
  const answers: BatchAnswer<Value>[] = [];
  // Items run one after another, and each adds exactly one entry, so answer n belongs to item n.
  for (const item of items) {
    try {
      // The `await` has to stay inside the `try`: without it, a rejected promise would escape the
      // `catch`.
      answers.push({ value: await answer(item) });
    } catch (failure) {
      answers.push({ error: getErrorMessage(failure) });
    }
  }
  return answers;
}

async function getSlotContent(name: string, callback: SlotCallback, context: SlotContext) {
  // The callback may answer directly or with a promise; awaiting it first lets the type check see
  // the drawing itself.
  return serializeDrawing(await callback(context), `Slot "${name}"`);
}

export function answerSlotBatch(name: string, callback: SlotCallback) {
  return (contexts: readonly SlotContext[]) =>
    answerEach(contexts, (context) => getSlotContent(name, callback, context));
}

/** Whatever else a plugin returns goes out as it is; the client refuses what is no token. */
function serializeTransformTokens(answer: unknown): unknown {
  // Something like "no list" leaves here unchanged, as there are no tokens to go through.
  if (!Array.isArray(answer)) return answer;
  return answer.map((token) => {
    const isNode = token?.type === "inline" || token?.type === "block";
    // Only tokens with a new `VirtualEl` are rebuilt, as copies, so the plugin's own objects stay
    // untouched. Nodes that are trees already pass through as they are.
    return isNode && token.node instanceof VirtualEl ? { ...token, node: token.node._serialize() } : token;
  });
}

export function answerTransformBatch(callback: TransformCallback) {
  return (requests: readonly TransformRequest[]) =>
    answerEach(requests, async ({ tokens, context }) =>
      serializeTransformTokens(await callback(tokens, context)),
    );
}
